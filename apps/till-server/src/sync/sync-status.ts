import type { CatalogueSyncResult } from '@kavru/checkout-cli/catalogue-sync';
import type { MultiTillResult } from '@kavru/checkout-cli/multi-till/pass';
import type { PushSummary } from '@kavru/checkout-cli/outbox-push';
import { type DeviceConfig, loadConfig, saveConfig } from '@kavru/checkout-engine/devices/config-file';
import { tillAnswer } from './cloud-failure.ts';

/** How the last rounds with the cloud went. One record for each running till: the sync loop writes, screens read. */
export interface SyncStatus {
  /** End of the last push; null until the first one. */
  lastAttemptAt: string | null;
  /** The last push in which the cloud took something. */
  lastSuccessAt: string | null;
  connection: 'idle' | 'online' | 'offline' | 'throttled' | 'rejected';
  /** Why the last "rejected" push was refused. */
  rejectedReason: string | null;
  /** Why the cloud takes no change of staff from this till, as a code that screens have words for. */
  staffRefusal?: string | undefined;
  /** The last exchange of products; absent until the first one. */
  catalogue?: CatalogueSyncStatus;
  /** An event named "nudge" on it wakes the sync loop. */
  readonly nudge: EventTarget;
}

interface CatalogueSyncStatus {
  at: string;
  ok: boolean;
  error: string | null;
  applied: number;
  conflicts: number;
  /** The last exchange that changed something here. */
  lastChangeAt: string | null;
}

export function newSyncStatus(lastSuccessAt: string | null): SyncStatus {
  return {
    lastAttemptAt: null,
    lastSuccessAt,
    connection: 'idle',
    rejectedReason: null,
    nudge: new EventTarget(),
  };
}

/** A push that had nothing to send says nothing about the connection. */
export function notePush(sync: SyncStatus, push: PushSummary, config: DeviceConfig): void {
  const now = new Date().toISOString();
  sync.lastAttemptAt = now;
  if (push.pushed > 0 && push.retryable === push.pushed) {
    noteNothingTaken(sync, push);
  } else if (push.accepted + push.alreadyAccepted + push.quarantined > 0) {
    sync.connection = 'online';
    sync.lastSuccessAt = now;
    // The next start shows it too. The file may have changed since this till read it.
    saveConfig({ ...(loadConfig() ?? config), lastSyncAt: now });
  }
}

function noteNothingTaken(sync: SyncStatus, { transport, retryableReason }: PushSummary): void {
  if (transport === 'answered') {
    sync.connection = 'rejected';
    sync.rejectedReason = retryableReason ?? null;
  } else {
    sync.connection = transport === 'throttled' ? 'throttled' : 'offline';
  }
}

/** As long as the cloud says nothing about the staff, its last word stands. */
export function noteStaff(sync: SyncStatus, { staffRefusal, deviceCount }: MultiTillResult): void {
  if (staffRefusal) sync.staffRefusal = tillAnswer(staffRefusal).code;
  else if (deviceCount !== null) sync.staffRefusal = undefined;
}

export function noteCatalogue(sync: SyncStatus, result: CatalogueSyncResult): void {
  const { ok, error = null, applied, conflicts } = result;
  const at = new Date().toISOString();
  const lastChangeAt = applied > 0 ? at : (sync.catalogue?.lastChangeAt ?? null);
  sync.catalogue = { at, ok, error, applied, conflicts, lastChangeAt };
}

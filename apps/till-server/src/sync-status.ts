/** How the last rounds with the cloud went. One record for each running till: the sync loop writes, screens read. */
export interface SyncStatus {
  /** End of the last push; null until the first one. */
  lastAttemptAt: string | null;
  /** The last push in which the cloud took something. */
  lastSuccessAt: string | null;
  connection: 'idle' | 'online' | 'offline' | 'throttled' | 'rejected';
  /** Why the last "rejected" push was refused. */
  rejectedReason: string | null;
  /** The last exchange of products; absent until the first one. */
  catalogue?: CatalogueSyncStatus;
  /** An event named "nudge" on it wakes the sync loop. */
  readonly nudge: EventTarget;
}

export interface CatalogueSyncStatus {
  at: string;
  ok: boolean;
  error: string | null;
  applied: number;
  conflicts: number;
  /** The last exchange that changed something here. */
  lastChangeAt: string | null;
}

import type { DocumentCopy } from './documents.ts';

export interface PrinterSummary {
  configured: boolean;
  paperWidth: 58 | 80;
  autoPrint: boolean;
  openDrawerOnCash: boolean;
}

export interface PrinterSettings {
  host: string | null;
  port: number;
  paperWidth: 58 | 80;
  autoPrint: boolean;
  openDrawerOnCash: boolean;
  header: {
    address: string | null;
    phone: string | null;
    ids: Readonly<Record<string, string | null>>;
    footer: string | null;
  };
}

export interface KitchenSettings {
  stations: Readonly<
    Record<
      string,
      { enabled: boolean; label: string; host: string | null; port: number; paperWidth: 58 | 80 }
    >
  >;
  defaultStation: string;
  beep: boolean;
  autoSendWindowMin: number;
}

export type PrintJobStatus = 'queued' | 'printing' | 'printed' | 'failed' | 'cancelled';

/** What became of a print that was just asked for. A failed one stays in the queue and is tried again. */
export interface PrintAnswer {
  jobId: string;
  status: PrintJobStatus;
  printed: boolean;
  copy: DocumentCopy;
  drawerOpened: boolean;
  error: string | null;
}

export interface PrintJob {
  jobId: string;
  documentKind: string;
  documentId: string;
  copy: DocumentCopy;
  status: PrintJobStatus;
  attempts: number;
  lastError: string | null;
  nextAttemptAt: string | null;
  createdAt: string;
  printedAt: string | null;
  drawer: boolean;
  destination: string;
  fallbackOf: string | null;
  cancelReason: string | null;
  reachedPrinter: boolean;
}

export interface PrintJobsAnswer {
  jobs: readonly PrintJob[];
  /** Kitchen tickets that wait for somebody; described with the screens that show them. */
  kitchenAttention?: readonly unknown[];
  stationLabels?: Readonly<Record<string, string>>;
  stationLabelsAr?: Readonly<Record<string, string>>;
  kitchenScreens?: unknown;
}

export interface SyncView {
  pending: number;
  oldestPendingAt: string | null;
  connection: 'idle' | 'online' | 'offline' | 'throttled' | 'rejected';
  rejectedReason: string | null;
  lastAttemptAt: string | null;
  lastSuccessAt: string | null;
  storageOk: boolean;
  catalogue: {
    appliedVersion: number | null;
    lastPulledAt: string | null;
    lastRound: {
      at: string;
      ok: boolean;
      error: string | null;
      applied: number;
      conflicts: number;
      lastChangeAt: string | null;
    } | null;
  };
}

export interface AuditEvent {
  auditId: string;
  staffId: string | null;
  staffName: string | null;
  action: string;
  subjectType: string;
  subjectId: string;
  detail: unknown;
  occurredAt: string;
}

export interface BackupSummary {
  name: string;
  createdAt: string;
  sizeBytes: number;
  sha256: string;
}

export interface OnboardingView {
  steps: readonly { id: string; status: 'done' | 'skipped' | 'todo'; at: string | null }[];
  startedAt: string | null;
  completedAt: string | null;
  dismissedAt: string | null;
  autoStart: boolean;
}

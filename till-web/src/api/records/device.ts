import type { Answer, Item } from '../routes.ts';

export type PrinterSummary = Answer<'GET /api/printer'>;
export type PrinterSettings = Answer<'GET /api/settings/printer'>;
export type KitchenSettings = Answer<'GET /api/settings/kitchen'>;

/** What became of a print that was just asked for. A failed one stays in the queue and is tried again. */
export type PrintAnswer = Answer<'POST /api/sales/:saleId/print'>;
export type PrintJobsAnswer = Answer<'GET /api/print-jobs'>;
export type PrintJob = Item<PrintJobsAnswer['jobs']>;

export type SyncView = Answer<'GET /api/sync'>;
export type AuditEvent = Item<Answer<'GET /api/audit'>>;
export type OnboardingView = Answer<'GET /api/onboarding'>;

import { addressOf, tillRequests } from '../request.ts';

const call = tillRequests({ sessionAware: false, announcing: false });

/** The start-up assistant, the till's health and what helps support. */
export const setupApi = {
  onboarding: () => call('GET /api/onboarding'),
  markStep: (step: string, status: 'done' | 'skipped') =>
    call('POST /api/onboarding/steps/:step', { step, status }),
  dismissOnboarding: () => call('POST /api/onboarding/dismiss'),
  resetOnboarding: () => call('POST /api/onboarding/reset'),
  health: () => call('GET /api/health'),
  prepareDiagnostic: () => call('POST /api/diagnostics'),
  /** Only ever called after the user agreed to exactly this content. */
  uploadDiagnostic: (diagnosticId: string, sha256: string) =>
    call('POST /api/diagnostics/:diagnosticId/upload', { diagnosticId, consent: true, sha256 }),
  /** An address to download from. */
  diagnosticDownloadUrl: (diagnosticId: string) =>
    addressOf('GET /api/diagnostics/:diagnosticId/download', { diagnosticId }),
};

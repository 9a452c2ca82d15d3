import type { BackupSummary, OnboardingView } from './records/device.ts';
import { tillRequests } from './request.ts';

const { get, post } = tillRequests({ sessionAware: false, announcing: false });
const id = encodeURIComponent;

/** The start-up assistant, the till's health and what helps support. */
export const setupApi = {
  onboarding: () => get<OnboardingView>('/api/onboarding'),
  markStep: (step: string, status: 'done' | 'skipped') =>
    post<OnboardingView>(`/api/onboarding/steps/${step}`, { status }),
  dismissOnboarding: () => post<OnboardingView>('/api/onboarding/dismiss'),
  resetOnboarding: () => post<OnboardingView>('/api/onboarding/reset'),
  health: <Health>() => get<Health>('/api/health'),
  prepareDiagnostic: () =>
    post<{ id: string; sha256: string; content: string; bytes: number }>('/api/diagnostics'),
  /** Only ever called after the user agreed to exactly this content. */
  uploadDiagnostic: (diagnosticId: string, sha256: string) =>
    post<{ uploaded: boolean; bundleId: string; expiresAt: string }>(
      `/api/diagnostics/${id(diagnosticId)}/upload`,
      {
        consent: true,
        sha256,
      },
    ),
  /** An address to download from. */
  diagnosticDownloadUrl: (diagnosticId: string) => `/api/diagnostics/${id(diagnosticId)}/download`,
  backup: () => post<{ dir: string; backup: BackupSummary }>('/api/backup'),
};

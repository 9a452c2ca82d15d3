/**
 * The routes that the browser calls and the server does not have yet: it answers them 404. What stands here is the
 * browser's expectation, and nothing checks it. Whoever builds a route deletes its line, since `routes.ts` does not
 * compile while a route stands on both sides.
 */
export interface UnbuiltRoutes {
  'GET /api/exports/:file': Expected;

  'GET /api/first-day': Expected;
  'POST /api/first-day/no-printer': Expected;

  'GET /api/onboarding': Expected<OnboardingView>;
  'POST /api/onboarding/steps/:step': Expected<OnboardingView>;
  'POST /api/onboarding/dismiss': Expected<OnboardingView>;
  'POST /api/onboarding/reset': Expected<OnboardingView>;

  'GET /api/health': Expected;
  'POST /api/diagnostics': Expected<{ id: string; sha256: string; content: string; bytes: number }>;
  'POST /api/diagnostics/:diagnosticId/upload': Expected<{
    uploaded: boolean;
    bundleId: string;
    expiresAt: string;
  }>;
  'GET /api/diagnostics/:diagnosticId/download': Expected;
}

/** The same for fields that a screen reads in the answer of a built route, and that the server never sends yet. */
export type UnbuiltFields = Record<never, never>;

/** Takes any fields. */
interface Expected<Answer = unknown> {
  body: { [name: string]: unknown };
  query: { [name: string]: unknown };
  answer: Answer;
}

interface OnboardingView {
  steps: readonly { id: string; status: 'done' | 'skipped' | 'todo'; at: string | null }[];
  startedAt: string | null;
  completedAt: string | null;
  dismissedAt: string | null;
  autoStart: boolean;
}

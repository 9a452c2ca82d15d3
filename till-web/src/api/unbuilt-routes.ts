/**
 * The routes that the browser calls and the server does not have yet: it answers them 404. What stands here is the
 * browser's expectation, and nothing checks it. Whoever builds a route deletes its line, since `routes.ts` does not
 * compile while a route stands on both sides.
 */
export interface UnbuiltRoutes {
  'GET /api/cafe/multi-till': Expected;
  'POST /api/cafe/multi-till/join': Expected;
  'POST /api/cafe/multi-till/leave': Expected;
  'POST /api/cafe/orders/:orderId/take-over': Expected;
  'GET /api/cafe/menu/export': Expected<{ file: string; filename: string }>;
  'POST /api/cafe/menu/import': Expected;

  'GET /api/accounts': Expected<{ accounts: MoneyAccount[] }>;

  'GET /api/suppliers': Expected<Supplier[]>;
  'POST /api/suppliers': Expected<Supplier>;

  'GET /api/customers/:customerId/privacy': Expected;
  'GET /api/customers/:customerId/export': Expected;
  'POST /api/customers/:customerId/correct': Expected;
  'POST /api/customers/:customerId/consent': Expected;
  'POST /api/customers/:customerId/anonymize': Expected;
  'GET /api/privacy/policy': Expected<PrivacyPolicy>;
  'POST /api/privacy/policy': Expected<PrivacyPolicy>;
  'GET /api/privacy/retention-flags': Expected;
  'POST /api/privacy/retention-review': Expected;
  'POST /api/privacy/retention-flags/:flagId/resolve': Expected;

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

interface MoneyAccount {
  accountId: string;
  kind: 'safe' | 'bank' | 'other';
  name: string;
  active: boolean;
  balance: string;
  createdAt: string;
}

interface Supplier {
  supplierId: string;
  displayName: string;
  phone: string | null;
  active: boolean;
  createdAt: string;
}

interface PrivacyPolicy {
  inactiveCustomerYears: number;
  evidenceRetentionYears: number;
  autoAnonymizeInactive: boolean;
}

interface OnboardingView {
  steps: readonly { id: string; status: 'done' | 'skipped' | 'todo'; at: string | null }[];
  startedAt: string | null;
  completedAt: string | null;
  dismissedAt: string | null;
  autoStart: boolean;
}

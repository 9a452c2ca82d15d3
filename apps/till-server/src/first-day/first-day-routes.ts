import { oneOf, requiredFlag } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { computeFirstDay } from './checklist.ts';
import { loadFirstDay, markFirstDayComplete, setNoPrinter } from './first-day-record.ts';
import {
  dismissOnboarding,
  loadOnboarding,
  markStep,
  ONBOARDING_STEPS,
  type OnboardingStep,
  resetOnboarding,
  shouldAutoStart,
} from './onboarding.ts';
import { firstDayFacts, salesCounter } from './shop-facts.ts';

const now = () => new Date().toISOString();

/** The checklist that ticks itself. */
export const firstDayRoutes = (till: Till) => {
  const { dbPath, tenantId } = till.config;
  const countSales = salesCounter(till);

  async function checklist() {
    const facts = firstDayFacts(till, await countSales());
    const found = computeFirstDay(facts, loadFirstDay(dbPath).completedAt);
    if (!found.complete || found.completedAt !== null) return found;
    // Once complete it stays so, whatever the shop changes later.
    const completedAt = now();
    markFirstDayComplete(dbPath, completedAt);
    return { ...found, completedAt };
  }

  return [
    route('GET /api/first-day', 'manager', checklist),

    route(
      'POST /api/first-day/no-printer',
      'manager',
      { body: { noPrinter: requiredFlag } },
      ({ body, session }) => {
        const { staffId } = session;
        const staffName = till.engine
          .listStaff(tenantId)
          .find((staff) => staff.staffId === staffId)?.displayName;
        setNoPrinter(dbPath, body.noPrinter ? { staffId, staffName: staffName ?? null } : null, now());
        return checklist();
      },
    ),
  ];
};

const ANY_SALE = 'SELECT 1 FROM sale WHERE tenant_id = ? LIMIT 1';

/** The guide whose steps a person marks. */
export const onboardingRoutes = ({ engine, config: { dbPath, tenantId } }: Till) => {
  function view() {
    const { state, exists } = loadOnboarding(dbPath);
    return {
      ...state,
      steps: ONBOARDING_STEPS.map((id) => ({ id, ...(state.steps[id] ?? { status: null, at: null }) })),
      autoStart: shouldAutoStart(exists, engine.db.all(ANY_SALE, tenantId).length),
    };
  }

  return [
    route('GET /api/onboarding', 'manager', view),

    route(
      'POST /api/onboarding/steps/:step',
      'manager',
      { first: ({ params }) => stepOr404(params.step), body: { status: oneOf('done', 'skipped') } },
      ({ params, body }) => {
        markStep(dbPath, stepOr404(params.step), body.status, now());
        return view();
      },
    ),

    route('POST /api/onboarding/dismiss', 'manager', () => {
      dismissOnboarding(dbPath, now());
      return view();
    }),

    route('POST /api/onboarding/reset', 'manager', () => {
      resetOnboarding(dbPath, now());
      return view();
    }),
  ];
};

function stepOr404(name: string): OnboardingStep {
  const step = ONBOARDING_STEPS.find((known) => known === name);
  if (step) return step;
  throw new HttpError(404, 'unknown_step', `no onboarding step ${name}`);
}

import type { RouteModule } from '@kavru/till-server/http/route-context';
import { COOKIE } from '@kavru/till-server/http/session-cookie';
import { sessionRoutes } from '@kavru/till-server/routes/session';
import type { TillServerOptions } from '@kavru/till-server/till-server';
import { type Answer, type RunningTill, startTestTill } from './running-till.ts';
import { TEST_PIN, type TestShop } from './shop.ts';

/** What the screen is told instead of a result. */
export interface Refusal {
  status: number;
  /** The code that the browser picks its text by. */
  error: string;
  message?: string;
  [field: string]: unknown;
}

/** A browser at the till. It keeps the cookie as browsers do. */
export interface Screen {
  /** The session that the cookie holds. */
  readonly sessionId: string | null;
  /** The result of a request; the test fails when it is refused. */
  get<Result>(path: string): Promise<Result>;
  post<Result>(path: string, body?: object): Promise<Result>;
  /** For a request that has to be refused: `refusal('POST /api/shift/open', {})`. */
  refusal(route: string, body?: object): Promise<Refusal>;
  /** The whole answer, whatever it is. */
  ask(route: string, body?: object): Promise<Answer>;
}

export interface TestTill extends RunningTill {
  /** One more browser, with nobody signed in. */
  openScreen(): Screen;
  /** A browser in which the person signed in. Who has to have a second factor gets one. */
  signIn(person: { staffId: string }): Promise<Screen>;
}

/**
 * The till as the people at the counter use it, over HTTP:
 *
 * ```ts
 * const till = await openTill(shop, [saleRoutes]);
 * const cashier = await till.signIn(shop.cashier);
 * const { sale } = await cashier.post<{ sale: Sale }>('/api/checkout', { checkoutId, lines, tenders });
 * ```
 */
export async function openTill(
  shop: TestShop,
  routes: readonly RouteModule[] = [],
  options: Partial<TillServerOptions> = {},
): Promise<TestTill> {
  const running = await startTestTill(shop, [...new Set([sessionRoutes, ...routes])], options);
  const openScreen = () => screenAt(running);
  return Object.assign(running, {
    openScreen,
    async signIn({ staffId }: { staffId: string }) {
      const screen = openScreen();
      const { staff } = await screen.post<{ staff: { mfaPending: boolean } }>('/api/login', {
        staffId,
        pin: TEST_PIN,
      });
      if (staff.mfaPending) await screen.post('/api/mfa/enroll');
      return screen;
    },
  });
}

/** A browser with nobody signed in, at a till of this process or of another one. */
export function screenAt(till: Pick<RunningTill, 'call'>): Screen {
  let sessionId: string | null = null;

  const ask: Screen['ask'] = async (route, body) => {
    const answer = await till.call(sessionId === null ? null : { sessionId }, route, body);
    const cookie = answer.headers['set-cookie']?.[0];
    if (cookie?.startsWith(`${COOKIE}=`)) sessionId = cookie.slice(COOKIE.length + 1).split(';')[0] || null;
    return answer;
  };
  const resultOf = async (route: string, body?: object) => {
    const { status, body: result } = await ask(route, body);
    if (status !== 200) throw new Error(`${route} was refused: ${status} ${JSON.stringify(result)}`);
    return result;
  };

  return {
    get sessionId() {
      return sessionId;
    },
    ask,
    get: (path) => resultOf(`GET ${path}`),
    post: (path, body) => resultOf(`POST ${path}`, body),
    async refusal(route, body) {
      const { status, body: refusal } = await ask(route, body);
      if (status === 200) throw new Error(`${route} was not refused`);
      return { status, ...refusal };
    },
  };
}

import { timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type Server } from 'node:http';
import { type ControlAnswer, refusal, send } from './control-answer.ts';
import { type EngineProcess, provisioningRequests } from './provisioning-requests.ts';

const REQUEST_TIMEOUT_MS = 120_000;
const SCHEME = 'Bearer ';

/** How the host application asks for the engine's state, and makes a till of a new device. Not yet listening. */
export function createControlService(running: EngineProcess): Server {
  const { config, engine } = running;
  const provision = provisioningRequests(running);

  const handleControlRequest = async (request: IncomingMessage): Promise<ControlAnswer> => {
    if (!authorized(request, config.token)) return refusal(401, 'unauthorized');
    const path = request.url?.split('?')[0];
    switch (`${request.method} ${path}`) {
      case 'GET /status': {
        const { state, tillUrl, error, brand } = engine;
        return { status: 200, body: { state, tillUrl, error, brand } };
      }
      case 'POST /activate':
        return provision('activate', request);
      case 'POST /join':
        return provision('join', request);
      default:
        return refusal(404, 'not_found');
    }
  };

  return createServer({ requestTimeout: REQUEST_TIMEOUT_MS }, (request, response) => {
    handleControlRequest(request)
      .catch(() => refusal(500, 'unknown'))
      .then((answer) => send(response, answer));
  });
}

/** The comparison takes as long for a nearly right token as for a wrong one. */
function authorized({ headers: { authorization = '' } }: IncomingMessage, token: string): boolean {
  const given = Buffer.from(authorization.slice(SCHEME.length));
  const expected = Buffer.from(token);
  return (
    authorization.startsWith(SCHEME) && given.length === expected.length && timingSafeEqual(given, expected)
  );
}

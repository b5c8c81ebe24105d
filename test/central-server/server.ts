import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { isDeepStrictEqual } from 'node:util';
import { accountRoutes } from './accounts';
import { carWashRoutes } from './arena/car-wash';
import { gameRoutes } from './arena/games';
import { raffleRoutes } from './arena/raffles';
import { newBusiness, type Business } from './business';
import { customerRoutes } from './customers';
import { dashboardRoutes } from './dashboard';
import { deviceRoutes } from './devices';
import { guestPaymentRoutes } from './guest-payments';
import { importRoutes } from './imports';
import { memberBalanceRoutes } from './member-balance';
import { menuChangeRoutes } from './menu-changes';
import { reportRoutes } from './reports/routes';
import { onlineBookingRoutes } from './online-bookings';
import { pictureRoutes } from './sync/pictures';
import { productionRoutes } from './sync/productions';
import { pullRoutes } from './sync/pull';
import { pushRoutes } from './sync/push';
import { settingRoutes } from './sync/settings';
import { billCheckRoutes } from './sync/bill-check';
import { guestBillRoutes } from './sync/guest-bills';
import { takeOverRoutes } from './sync/take-over';
import { tabletRoutes } from './tablets';

export interface Call {
  method: string;
  /** Without its query. */
  path: string;
  /** What stands in the path where its route has ":name". */
  params: Record<string, string>;
  query: URLSearchParams;
  headers: IncomingMessage['headers'];
  /** Without fields when something else than JSON was sent. */
  body: Record<string, unknown>;
  bytes: Buffer;
  form?: FormData;
}
export interface Reply {
  status?: number;
  body?: unknown;
}
export type Route = (call: Call, business: Business) => Reply;
/** Keys read "POST /api/v1/auth/login". Each domain of the protocol brings its own. */
export type Routes = Record<string, Route>;

/**
 * What can go wrong with a call: the line is lost, nobody answers, or the answer breaks off. With "answer", the
 * server has done by then what it was asked; a gateway before it may have given up waiting. Or it answers something else.
 */
export type Trouble = Mishap | `answer ${Mishap}` | 'answer given up' | Reply;
type Mishap = 'lost' | 'silent' | 'cut off';

export interface CentralServer {
  url: string;
  /** Everything that the server knows. Tests change it as they need. */
  business: Business;
  calls: Call[];
  /** The next call of this path goes wrong. Resolves when it has arrived. */
  disturb: (path: string, trouble: Trouble) => Promise<void>;
  close: () => Promise<void>;
}

const ROUTES: Routes = {
  ...accountRoutes,
  ...tabletRoutes,
  ...customerRoutes,
  ...deviceRoutes,
  ...dashboardRoutes,
  ...reportRoutes,
  ...importRoutes,
  ...pushRoutes,
  ...pullRoutes,
  ...settingRoutes,
  ...pictureRoutes,
  ...takeOverRoutes,
  ...memberBalanceRoutes,
  ...billCheckRoutes,
  ...menuChangeRoutes,
  ...guestBillRoutes,
  ...guestPaymentRoutes,
  ...onlineBookingRoutes,
  ...productionRoutes,
  ...gameRoutes,
  ...raffleRoutes,
  ...carWashRoutes,
};

const PATTERNS = Object.entries(ROUTES).map(([pattern, route]) => [pattern.split('/'), route] as const);

/** Stands in for the central server, with one business on it. */
export async function startCentralServer(port = 0): Promise<CentralServer> {
  const business = newBusiness();
  const calls: Call[] = [];
  const troubles = new Map<string, { trouble: Trouble; arrived: () => void }>();
  const http = createServer((request, response) => {
    const answered = readCall(request).then(async (call) => {
      if (call.method === 'OPTIONS') return send(response, { status: 204 });
      calls.push(call);
      const disturbed = troubles.get(call.path);
      troubles.delete(call.path);
      const trouble = disturbed?.trouble;
      const mishap = typeof trouble === 'string' ? trouble : '';
      const isObeyed = !trouble || mishap.startsWith('answer ');
      const reply = isObeyed ? answer(call, business) : trouble;
      if (mishap.endsWith('lost')) response.destroy();
      else if (mishap.endsWith('cut off')) breakOff(response);
      else if (mishap.endsWith('given up')) await send(response, { status: 504, body: '<html>' });
      else if (typeof reply !== 'string' && !mishap) await send(response, reply);
      disturbed?.arrived();
    });
    answered.catch((error) => send(response, { status: 500, body: { error: String(error) } }));
  });
  // Whoever asks just as an idle connection is closed gets no answer, which a busy machine makes likely.
  http.keepAliveTimeout = 0;
  http.listen(port, '127.0.0.1');
  await once(http, 'listening');
  return {
    url: `http://127.0.0.1:${(http.address() as AddressInfo).port}`,
    business,
    calls,
    disturb: (path, trouble) => new Promise((arrived) => troubles.set(path, { trouble, arrived })),
    close: () =>
      new Promise((resolve) => {
        http.close(() => resolve());
        http.closeAllConnections();
      }),
  };
}

/** What the server does with a call, whichever way it came. */
export function answer(call: Call, business: Business): Reply {
  const asked = `${call.method} ${call.path}`.split('/');
  for (const [pattern, route] of PATTERNS) {
    const params = paramsOf(pattern, asked);
    if (params) return briefly(route({ ...call, params }, business), business);
  }
  return { status: 404, body: { error: 'tidak ditemukan' } };
}

/** Some servers leave the body out where it would say nothing. */
function briefly(reply: Reply, { habits }: Business): Reply {
  const saysNothing = !reply.status && isDeepStrictEqual(reply.body, { data: null });
  return saysNothing && habits.emptySuccess ? { status: habits.emptySuccess, body: '' } : reply;
}

function paramsOf(wanted: readonly string[], given: readonly string[]): Record<string, string> | null {
  if (wanted.length !== given.length) return null;
  const params: Record<string, string> = {};
  for (const [index, part] of wanted.entries()) {
    if (part.startsWith(':')) params[part.slice(1)] = decodeURIComponent(given[index]!);
    else if (part !== given[index]) return null;
  }
  return params;
}

async function readCall(request: IncomingMessage): Promise<Call> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  const url = new URL(request.url ?? '/', 'http://localhost');
  const bytes = Buffer.concat(chunks);
  const type = request.headers['content-type'] ?? '';
  const isJson = type.startsWith('application/json') && bytes.length > 0;
  const isForm = type.startsWith('multipart/form-data');
  return {
    method: request.method ?? 'GET',
    path: url.pathname,
    params: {},
    query: url.searchParams,
    headers: request.headers,
    body: isJson ? (JSON.parse(bytes.toString()) as Record<string, unknown>) : {},
    bytes,
    ...(isForm ? { form: await new Response(bytes, { headers: { 'Content-Type': type } }).formData() } : {}),
  };
}

async function send(response: ServerResponse, { status = 200, body }: Reply): Promise<void> {
  response.writeHead(status, {
    'Content-Type': body instanceof Blob ? body.type : 'application/json',
    // The app is served from another address than this one.
    'Access-Control-Allow-Origin': '*',
    'Access-Control-Allow-Headers': '*, Authorization',
    'Access-Control-Allow-Methods': '*',
  });
  if (body instanceof Blob) response.end(Buffer.from(await body.arrayBuffer()));
  else response.end(typeof body === 'string' ? body : body === undefined ? undefined : JSON.stringify(body));
}

function breakOff(response: ServerResponse): void {
  response.writeHead(200, { 'Content-Type': 'application/json', 'Content-Length': '1000' });
  response.write('{"data":{"access_to', () => response.destroy());
}

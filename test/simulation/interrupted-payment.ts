import { openCheckout, payAtCheckout } from './checkout';
import { linkTablets, switchOn } from './linked-tablets';
import type { App } from './program';
import type { Stage } from './simulation';
import type { Fetch } from './tablet';
import type { VirtualTime } from './virtual-time';

const MINUTE_MS = 60_000;
const CHARGE = '/arena/member/potong';

export interface Outcome {
  /** What the member has been charged. */
  charged: number;
  /** The bill, when it is paid from the balance. */
  paid: number;
  /** Whether anything was charged at all, also for a while. */
  hasCharged: boolean;
}

/** A member pays from the balance; so long after the tap the tablet goes dark, and starts again. */
export function killDuringPayment(stage: Stage, afterMs: number): Promise<Outcome> {
  return payFromBalance(
    stage,
    (fetch) => fetch,
    async ({ app, kill, time, pay }) => {
      void pay(app).catch(() => undefined);
      await time.wait(afterMs);
      await kill();
    },
  );
}

/** The charge is under way for so long that nobody waits for it any more, and arrives all the same. */
export function chargeLate(stage: Stage, lateMs: number): Promise<Outcome> {
  const late =
    (fetch: Fetch, time: VirtualTime): Fetch =>
    (url, request) => {
      if (!url.endsWith(CHARGE)) return fetch(url, request);
      const { signal, ...arriving } = request!;
      time.after(lateMs, () => void fetch(url, arriving));
      return new Promise((_, reject) =>
        signal!.addEventListener('abort', () => reject(new DOMException('aborted', 'AbortError'))),
      );
    };
  return payFromBalance(stage, late, async ({ app, pay }) => {
    await pay(app).catch(() => undefined);
  });
}

interface Payment {
  app: App;
  time: VirtualTime;
  /** The tablet's power fails and comes back. */
  kill: () => Promise<void>;
  pay: (app: App) => Promise<void>;
}

async function payFromBalance(
  stage: Stage,
  reach: (fetch: Fetch, time: VirtualTime) => Fetch,
  act: (payment: Payment) => Promise<void>,
): Promise<Outcome> {
  const { time, business, tablets } = linkTablets(stage, 1, 1, {}, reach);
  // The moments are counted from the tap.
  business.habits.thinksForSeconds = 0;
  const tablet = tablets[0]!;
  const [member] = business.members;
  const paidIn = member!.saldo;
  let hasCharged = false;
  const watch = () => {
    hasCharged ||= member!.saldo < paidIn;
    time.after(10, watch);
  };
  const play = async () => {
    await switchOn(tablet);
    const counter = await tablet.app.openCounter();
    const { payment: _, ...bill } = tablet.app.cashSale(counter, await tablet.app.cartOf(2));
    const { orderId } = await tablet.app.saveOrderOpen({ ...bill, deliveryPartnerId: null });
    await tablet.app.sinkronSegeraDanTunggu();
    watch();
    const pay = async (app: App) => {
      const totals = await openCheckout(app, orderId);
      const balance = { memberId: member!.id, foundBy: member!.nomor, pin: member!.pin };
      await payAtCheckout(app, counter, totals, { method: 'saldo', balance });
    };
    const kill = async () => {
      tablet.kill();
      await switchOn(tablet);
    };
    await act({ app: tablet.app, time, kill, pay });
    for (let minute = 0; minute < 10; minute += 1) {
      await tablet.app.sinkronSegeraDanTunggu();
      await time.wait(MINUTE_MS);
    }
    return tablet.app.query<{ total: number }>(
      "SELECT total FROM orders WHERE status = 'paid' AND payment_method = 'saldo'",
    );
  };
  try {
    const [order] = await time.play(play());
    return { charged: paidIn - member!.saldo, paid: order?.total ?? 0, hasCharged };
  } finally {
    tablet.close();
  }
}

import type { Route } from '#test/central-server/server';

/** The same request again, after an answer that got lost, gets the first answer and has no second effect. */
export function once(route: Route): Route {
  return (call, business) => {
    const key = call.headers['idempotency-key'];
    if (typeof key !== 'string') return { status: 400, body: { error: 'Idempotency-Key belum ada.' } };
    const earlier = business.firstAnswers.get(key);
    if (earlier) return earlier;
    const reply = route(call, business);
    // What was refused may be right next time.
    if ((reply.status ?? 200) < 400) business.firstAnswers.set(key, reply);
    return reply;
  };
}

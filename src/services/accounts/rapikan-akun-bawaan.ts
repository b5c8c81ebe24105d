import {
  ambilAlihPemilikBawaan,
  bacaDiambilAlih,
  lupakanTolakanAkunBawaanSekali,
  nonaktifkanAkunBawaanTerganti,
  type TakeoverOutcome,
} from './akun-bawaan.service';

/** Who is signed in, and how the session moves to the account that takes over. */
export interface SessionPort {
  userId: () => string | null;
  alihkanSesi: (fromId: string, toId: string) => Promise<void>;
}

/** Does what is due now that the business's own accounts have arrived; harmless at any other time. */
export async function rapikanAkunBawaan(session: SessionPort): Promise<TakeoverOutcome> {
  const outcome = await ambilAlihPemilikBawaan();
  // Also where another run has just taken the account over: to this one its owner would look switched off.
  const takeover = await bacaDiambilAlih();
  if (takeover) await session.alihkanSesi(takeover.dari, takeover.ke);
  await lupakanTolakanAkunBawaanSekali();
  await nonaktifkanAkunBawaanTerganti(session.userId());
  return outcome;
}

/*
 * Lets a business owner first see what emptying an outlet would delete and then order it, both at
 * the same server path. Preview and order each sign in anew with the owner's proof, and no token
 * is kept between them. Only an owner whose business doesn't clash with the tablet's gets as far
 * as the question itself. Replies from a server that was reached go through one reader, which
 * hands back the data or throws a message for people.
 */
import { recordOf } from '@/lib/parse-object';
import { loginWithGoogleToken, requestServerLogin } from '@/services/accounts/masuk-server.service';
import { askServer, type ServerAnswer } from '@/services/central/ask-server';
import { findOtherDeviceBusiness } from '@/services/central/device-business';

/** With what an owner proves himself at the server, for one question. */
export type OwnerProof = { email: string; password: string } | { googleToken: string };

export interface OutletResetPreview {
  rincian: Record<string, number>;
  /** How often the outlet will have been emptied then. */
  kosongKe: number;
}

const PREVIEW_MS = 30_000;
/**
 * Four times the preview's limit, because giving up early on an order leaves its outcome unknown.
 */
const ORDER_MS = 120_000;
const MAYBE_DONE =
  'Pusat tidak menjawab tepat waktu. Pengosongannya mungkin sudah selesai. Tekan Sinkron lalu periksa datanya sebelum mengulang.';

/** What the server would delete. */
export async function previewOutletReset(
  base: string,
  outletId: string,
  proof: OwnerProof,
): Promise<OutletResetPreview> {
  const token = await obtainOwnerToken(base, proof);
  const answer = await askServer({ path: pathOf(outletId), as: { base, token }, limitMs: PREVIEW_MS });
  if (answer.kind === 'unreachable') throw answer.error;
  const { pratinjau } = readTenantResponse(answer, 'Pusat tidak bisa menghitung data outlet');
  const { rincian, kosong_ke: kosongKe } = recordOf(pratinjau);
  return { rincian: recordOf(rincian) as Record<string, number>, kosongKe: Number(kosongKe) };
}

/** Empties the outlet for all its tablets, which follow with their next pull. Returns the new count of clearings. */
export async function requestOutletReset(
  base: string,
  outletId: string,
  proof: OwnerProof,
  { outletName, kosongKe }: { outletName: string; kosongKe: number },
): Promise<number> {
  const token = await obtainOwnerToken(base, proof);
  const answer = await askServer({
    path: pathOf(outletId),
    method: 'POST',
    body: {
      password: 'password' in proof ? proof.password : '',
      nama_outlet: outletName.trim(),
      asal: 'tablet',
      kosong_ke: kosongKe,
      ...('googleToken' in proof && { bukti_google: proof.googleToken }),
    },
    as: { base, token },
    limitMs: ORDER_MS,
  });
  // Unlike a failed preview, a lost answer here doesn't mean that nothing happened: the order may
  // have arrived and been carried out. So the message asks for a sync and a check before
  // repeating, and the network error is kept as the cause.
  if (answer.kind === 'unreachable') throw new Error(MAYBE_DONE, { cause: answer.error });
  return Number(readTenantResponse(answer, 'Pusat menolak mengosongkan outlet').kosong_ke);
}

async function obtainOwnerToken(base: string, proof: OwnerProof): Promise<string> {
  const login =
    'googleToken' in proof
      ? await loginWithGoogleToken(base, proof.googleToken)
      : await requestServerLogin(base, proof.email, proof.password);
  if (!login.ok) {
    throw new Error(login.butuhProfil ? 'Akun Google ini belum punya usaha di Sorvena.' : login.alasan);
  }
  if (login.peran !== 'owner') {
    throw new Error('Akun ini bukan owner usaha. Hanya owner yang bisa mengosongkan data outlet.');
  }
  // Being an owner isn't enough, since the account may own a different business. This has to pass
  // before the token is handed out.
  if (await findOtherDeviceBusiness(login.tenantId)) {
    throw new Error('Akun ini milik usaha lain, bukan usaha yang terhubung ke tablet ini.');
  }
  return login.token;
}

function readTenantResponse(
  answer: Exclude<ServerAnswer, { kind: 'unreachable' }>,
  fallback: string,
): Record<string, unknown> {
  // A done answer without data counts as a failure too. With no error text in the reply, status
  // 502 on an order gives "Pusat menolak mengosongkan outlet (HTTP 502)."
  if (answer.kind === 'done' && answer.data) return recordOf(answer.data);
  const { error } = recordOf(answer.reply);
  throw new Error(typeof error === 'string' && error ? error : `${fallback} (HTTP ${answer.status}).`);
}

function pathOf(outletId: string): string {
  // Encoding keeps the id in one path segment: "a/b" becomes "a%2Fb".
  return `/api/v1/tenant/outlets/${encodeURIComponent(outletId)}/kosongkan`;
}

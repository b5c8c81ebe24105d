import { queryOptions } from '@tanstack/react-query';
import type { Tables } from '@/db/rows';
import { drawQr } from '@/lib/money/gambar-qris';
import { messageOf } from '@/lib/message-of';
import { buildDynamicQris, type QrisPayload } from '@/lib/money/qris';
import {
  qrisImageMissingMessage,
  resolveQrisImage,
  validateQrisImage,
  type QrisSource,
} from '@/services/settings/qris-picture.service';

export interface OutletQris {
  reading: QrisPayload;
  /** Where the picture came from; null when there was none to read. */
  asal: QrisSource | null;
}

export type PayableQris =
  /** The amount is in the code. */
  | { kind: 'nominal'; src: string; nama: string; nmid: string }
  /** The merchant's own picture: guests type the amount, because the outlet wants it so or for a reason. */
  | { kind: 'statis'; src: string; nama: string | null; alasan: string | null };

/** The code that a guest scans to pay this amount; null when the outlet has no picture of one. */
export const payableQrisQuery = (outlet: Tables['outlets'], amount: number) =>
  queryOptions({
    queryKey: ['qris', outlet.qris_mode, outlet.qris_image_path, outlet.qris_image_url, amount],
    queryFn: () => payableQris(outlet, amount),
    gcTime: 0,
    meta: { outside: true },
    retry: false,
  });

/** What the outlet's picture says about its merchant; null when the outlet has none. */
export const outletQrisQuery = (outlet: Tables['outlets']) =>
  queryOptions({
    queryKey: ['qris-outlet', outlet.qris_image_path, outlet.qris_image_url],
    queryFn: () => readOutletQris(outlet),
    gcTime: 0,
    meta: { outside: true },
    retry: false,
  });

async function payableQris(outlet: Tables['outlets'], amount: number): Promise<PayableQris | null> {
  const image = await resolveQrisImage(outlet);
  if (!image) return null;
  const nama = image.asal === 'dasbor' ? outlet.qris_merchant_name : null;
  const shown = { kind: 'statis', src: image.src, nama } as const;
  if (outlet.qris_mode !== 'dynamic') return { ...shown, alasan: null };
  const reading = await validateQrisImage(image);
  if (!reading.ok) return { ...shown, alasan: reading.alasan };
  try {
    const src = await drawQr(buildDynamicQris(reading.payload, amount));
    return { kind: 'nominal', src, nama: reading.nama, nmid: reading.nmid };
  } catch (error) {
    return { ...shown, alasan: messageOf(error) || 'QRIS bernominal gagal dibuat.' };
  }
}

async function readOutletQris(outlet: Tables['outlets']): Promise<OutletQris | null> {
  if (!outlet.qris_image_path && !outlet.qris_image_url) return null;
  try {
    const image = await resolveQrisImage(outlet);
    if (image) return { reading: await validateQrisImage(image), asal: image.asal };
    return { reading: { ok: false, alasan: qrisImageMissingMessage(outlet) }, asal: null };
  } catch {
    return { reading: { ok: false, alasan: 'Gambar QRIS tidak bisa dibaca.' }, asal: null };
  }
}

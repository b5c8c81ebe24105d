import { queryOptions } from '@tanstack/react-query';
import type { Tables } from '@/db/rows';
import { drawQr } from '@/lib/gambar-qris';
import { messageOf } from '@/lib/message-of';
import { buildDynamicQris } from '@/lib/qris';
import { resolveQrisImage, validateQrisImage } from '@/services/settings/qris-picture.service';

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
    staleTime: 0,
    gcTime: 0,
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

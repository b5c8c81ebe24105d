import type { PartWithProof } from '@/services/payment/process-payment';
import { BytesAtOnce } from '#test/simulation/files';

/** Of the bank's message, or of the slip. */
export const photo = () => new BytesAtOnce(['foto']) as unknown as Blob;

/** One more guest has paid a part, in cash or by QRIS; of two, where they share the bill equally. */
export function newPart(
  id: string,
  { length }: readonly PartWithProof[],
  { amount, isCash, isEqual }: { amount: number; isCash: boolean; isEqual: boolean },
): PartWithProof {
  return {
    id,
    urutan: length + 1,
    metode: isCash ? 'cash' : 'qris',
    payment_method_id: null,
    jumlah: amount,
    diterima: isCash ? amount : 0,
    kembalian: 0,
    bagian_ke: isEqual ? length + 1 : null,
    bagian_dari: isEqual ? 2 : null,
    bukti: null,
    foto: isCash ? null : photo(),
  };
}

export const sumOf = (parts: readonly PartWithProof[]) => parts.reduce((sum, { jumlah }) => sum + jumlah, 0);

import { useQuery } from '@tanstack/react-query';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { formatRupiah } from '@/lib/money/money';
import { paysFor } from '@/lib/order/guest-payment';
import { guestBillIdQuery } from '@/services/bills/guest-bill';
import { useBayarTamuStore } from '@/stores/guest-payments.store';

/** A guest has paid the bill on the screen, or says so: nobody should ask for the money twice. */
export function GuestPaymentNotice({
  orderId,
  onQris,
}: {
  orderId: string | null;
  /** Not where the bill can't be paid by QRIS. */
  onQris: (() => void) | undefined;
}) {
  const payments = useBayarTamuStore((state) => state.daftar);
  const { data: billId = null } = useQuery({
    ...guestBillIdQuery(orderId ?? ''),
    enabled: orderId !== null && payments.length > 0,
  });
  const payment = orderId && payments.find((one) => paysFor(one, { id: orderId, tagihan_tamu_id: billId }));
  if (!payment) return null;
  const { jenis, nama, nominal } = payment;
  const amount = formatRupiah(nominal);
  return jenis === 'otomatis' ? (
    <Notice tone="awas">
      QRIS otomatis {amount} dari {nama || 'tamu'} sudah masuk. Jangan tagih lagi; selesaikan dari kartu
      pembayaran tamu.
    </Notice>
  ) : (
    <Notice
      tone="awas"
      action={
        onQris && (
          <Button size="sedang" className="text-tinta" onClick={onQris}>
            Pilih QRIS
          </Button>
        )
      }
    >
      {nama || 'Tamu'} menyatakan sudah bayar QRIS {amount}. Periksa mutasinya, lalu bayar dengan QRIS.
    </Notice>
  );
}

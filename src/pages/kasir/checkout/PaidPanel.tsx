import { useQuery } from '@tanstack/react-query';
import { CircleCheck, X } from 'lucide-react';
import { useDeferredValue, useLayoutEffect } from 'react';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { ToastPlace } from '@/components/ui/Toast';
import { Notice } from '@/components/ui/Notice';
import { WithAmounts } from '@/components/ui/WithAmounts';
import { formatRupiah } from '@/lib/money/money';
import { paymentMethodLabel } from '@/lib/money/payment-methods';
import { guestSurplusQuery } from '@/services/payment/guest-money';
import { receiptSettingsQuery, receiptShareInfoQuery } from '@/services/printing/receipt.queries';
import type { ReceiptShareInfo } from '@/services/printing/receipt-share';
import { useChangeShown } from '@/stores/change-shown';
import { useBayarTamuStore } from '@/stores/guest-payments.store';
import { useReceiptPrintStore } from '@/stores/receipt-print.store';
import { BillsLeftUnpaid } from '@/pages/kasir/open-bill/OtherUnpaidBillsWarning';
import { EarnedCoupons } from './EarnedCoupons';
import { PrintStatusLine } from './PrintStatusLine';
import { ReceiptActions } from './ReceiptActions';

/** What the cashier must know at once. The number of the receipt comes with the stored order. */
export type PaidAmounts = Pick<
  ReceiptShareInfo,
  'metodeBayar' | 'tip' | 'totalDibayar' | 'dp' | 'diterima' | 'kembalianTerakhir'
> &
  Partial<Pick<ReceiptShareInfo, 'nomorNota'>>;

/** The sale is done: the change to hand over, the receipt in every form, and on to the next guest. */
export function PaidPanel({
  orderId,
  amounts,
  warning,
  isAlone,
  onClose,
}: {
  orderId: string;
  amounts?: PaidAmounts;
  warning: string | null;
  /** No menu stands beside it, which would show the toasts. */
  isAlone: boolean;
  onClose: () => void;
}) {
  // The change comes first: nothing else is read before it is on the screen.
  const isShown = useDeferredValue(true, false);
  const { data: info, isPending } = useQuery({ ...receiptShareInfoQuery(orderId), enabled: isShown });
  const { data: settings } = useQuery(receiptSettingsQuery);
  const guestPayments = useBayarTamuStore(({ daftar }) => daftar);
  const { data: surplus = 0 } = useQuery({
    ...guestSurplusQuery(orderId, guestPayments),
    enabled: guestPayments.length > 0,
  });
  const paid = info ?? amounts;
  const printState = useReceiptPrintStore(({ per }) => per[orderId]);
  useLayoutEffect(() => {
    useChangeShown.setState({ isShown: true });
    return () => useChangeShown.setState({ isShown: false });
  }, []);
  return (
    // On a phone lying down, the way on stands beside the title; on an upright tablet all of it stands together.
    <section
      data-uji="lunas"
      className="grid h-full grid-cols-[minmax(0,1fr)] grid-rows-[auto_minmax(0,1fr)_auto_auto] bg-kertas tegak:max-lebar:grid-rows-[auto_minmax(0,auto)_auto_auto] tegak:max-lebar:content-center tegak:max-lebar:px-[calc((100%-480px)/2)] tegak:max-lebar:pendek:grid-cols-[minmax(0,1fr)_auto] tegak:max-lebar:pendek:grid-rows-[auto_minmax(0,1fr)_auto] tegak:max-lebar:pendek:px-0"
    >
      <header className="flex items-center gap-3 py-2 pr-2 pl-4 text-baik">
        <CircleCheck className="size-8 shrink-0" aria-hidden />
        <div role="alert" className="flex-1">
          <h2 className="text-layar font-tebal">Lunas</h2>
        </div>
        <IconButton label="Tutup" icon={<X />} onClick={onClose} />
      </header>
      <div className="col-span-full row-start-2 overflow-y-auto px-4 pb-4">
        <div className="mx-auto flex max-w-110 flex-col gap-4 tegak:max-lebar:pendek:grid tegak:max-lebar:pendek:max-w-none tegak:max-lebar:pendek:grid-cols-2">
          <div className="flex flex-col gap-3">
            {paid ? (
              <AmountsOf paid={paid} />
            ) : (
              <p className="text-tinta-2">{isPending ? 'Memuat…' : 'Ringkasan nota tidak bisa dibaca.'}</p>
            )}
            {surplus > 0 && (
              <Notice tone="awas">
                <b className="text-judul font-tebal">{formatRupiah(surplus)}</b> kembali ke tamu.
              </Notice>
            )}
            {warning && (
              <Notice tone="awas">
                <WithAmounts>{warning}</WithAmounts>
              </Notice>
            )}
          </div>
          <div className="flex flex-col gap-3">
            <ReceiptActions orderId={orderId} info={info} />
            <PrintStatusLine state={printState} isAutomatic={settings?.cetakOtomatis ?? true} />
            {info?.url && (
              <p className="text-label text-balance text-tinta-2">
                Minta tamu memindai kode ini dengan kamera ponselnya untuk menyimpan struk.
              </p>
            )}
          </div>
          {isShown && <EarnedCoupons orderId={orderId} />}
        </div>
      </div>
      {/* It comes a moment later: the receipt's code stays where the guest is scanning it. */}
      <div className="col-span-full row-start-3">
        {isAlone && <ToastPlace />}
        <div className="px-4 pb-2 empty:hidden">{isShown && <BillsLeftUnpaid orderId={orderId} />}</div>
      </div>
      <footer className="border-t border-garis px-4 py-3 tegak:max-lebar:border-0 tegak:max-lebar:pendek:col-start-2 tegak:max-lebar:pendek:row-start-1 tegak:max-lebar:pendek:border-0 tegak:max-lebar:pendek:py-1">
        <div className="mx-auto grid max-w-110">
          <Button kind="aksi" className="pendek:min-h-12" onClick={onClose}>
            Transaksi baru
          </Button>
        </div>
      </footer>
    </section>
  );
}

function AmountsOf({ paid }: { paid: PaidAmounts }) {
  const { nomorNota, metodeBayar, tip, totalDibayar, dp, diterima, kembalianTerakhir: kembalian } = paid;
  return (
    <>
      <p className="text-label text-tinta-2">
        {nomorNota ?? 'Nota'} · {dp > 0 && dp >= totalDibayar ? 'DP' : paymentMethodLabel(metodeBayar)}
      </p>
      <p className="flex items-baseline justify-between gap-2">
        <span className="text-label text-tinta-2">{tip > 0 ? 'Total dibayar' : 'Total'}</span>
        <Amount value={totalDibayar} size="judul" />
      </p>
      {dp > 0 && (
        <p className="flex items-baseline justify-between gap-2 text-label text-tinta-2">
          Dibayar sebelumnya (DP) <Amount value={-dp} size="baris" />
        </p>
      )}
      {kembalian !== null && (
        <div role="alert" className="flex flex-col gap-1 rounded-tombol bg-baik-muda p-4 text-baik">
          <span className="text-judul font-tebal">Kembalian</span>
          <Amount value={kembalian} size={kembalian < 1_000_000 ? 'besar' : 'uang'} className="self-end" />
          {diterima !== null && (
            <span className="self-end text-label">
              dari <Amount value={diterima} size="baris" />
            </span>
          )}
        </div>
      )}
    </>
  );
}

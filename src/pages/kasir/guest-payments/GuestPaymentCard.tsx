import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { TextField } from '@/components/ui/TextField';
import { wayOn } from '@/components/ui/WayOn';
import { useSave } from '@/components/use-save';
import { useWithApproval } from '@/components/use-with-approval';
import { formatRupiah } from '@/lib/money/money';
import {
  ALASAN_TOLAK_TAMU,
  guestPaymentTitle,
  type KeadaanBayarTamu,
  type PembayaranTamu,
} from '@/lib/order/guest-payment';
import { useBillIntoCart } from '@/pages/kasir/use-bill-into-cart';
import { guestSurplusQuery } from '@/services/payment/guest-money';
import {
  selesaiManualBayarTamu,
  tandaiDiterima,
  terimaBayarTamu,
  tolakBayarTamu,
} from '@/stores/guest-payments';
import { useBayarTamuStore } from '@/stores/guest-payments.store';
import { useHasPermission } from '@/stores/hak-akses';

/** One payment, why it isn't settled, and the ways on. */
export function GuestPaymentCard({
  payment,
  state: { alasan, selesai, sibuk = false } = {},
  onLeave,
}: {
  payment: PembayaranTamu;
  state: KeadaanBayarTamu | undefined;
  /** The cashier looks at the bill itself now. */
  onLeave: () => void;
}) {
  const { jenis, tagihan_kode: code, hp } = payment;
  const [step, setStep] = useState<'tolak' | 'manual' | null>(null);
  const maySettle = useHasPermission('can_settle_payment');
  const bill = useOpenGuestBill(payment, onLeave);
  const listed = useBayarTamuStore(({ daftar }) => daftar);
  const { data: surplus = 0 } = useQuery({
    ...guestSurplusQuery(payment.id, listed),
    enabled: selesai !== undefined,
  });
  const { withApproval, pinPad } = useWithApproval();
  const isSaid = jenis === 'statis';
  const back = () => setStep(null);
  return (
    <>
      <Title payment={payment} />
      <p className="text-label text-tinta-2">
        {[code, hp].filter(Boolean).join(' · ')}
        {isSaid && (!selesai || surplus > 0) && ' · Periksa mutasi QRIS di aplikasi bank atau merchant dulu.'}
      </p>
      {alasan && <p className="text-label font-tegas text-awas">{alasan}</p>}
      {selesai?.bon && (
        <p className="text-label">
          {formatRupiah(selesai.bon.amount)} untuk bon di nota {selesai.bon.number}.
        </p>
      )}
      {surplus > 0 && <p className="text-label font-tebal">{formatRupiah(surplus)} kembali ke tamu.</p>}
      {selesai && !selesai.bon && (
        <p className="text-label">
          {isSaid
            ? 'Pastikan tamu tidak membayar dua kali.'
            : 'Uang tamu sudah masuk lewat QRIS otomatis, kembalikan bila tamu membayar dua kali.'}
        </p>
      )}
      {bill.error && <p className="text-label font-tegas text-bahaya">{bill.error}</p>}
      {!maySettle && (
        <p className="text-label text-tinta-2">Minta kasir yang berhak menerima pembayaran memeriksanya.</p>
      )}
      {step === 'tolak' ? (
        <div className="grid gap-2 pt-2">
          {ALASAN_TOLAK_TAMU.map((reason) => (
            <Button
              key={reason}
              size="sedang"
              disabled={sibuk}
              onClick={() => void tolakBayarTamu(payment, reason)}
            >
              {reason}
            </Button>
          ))}
          <Button kind="polos" size="sedang" onClick={back}>
            Batal
          </Button>
        </div>
      ) : step === 'manual' ? (
        <ManualNote payment={payment} isBusy={sibuk} onBack={back} />
      ) : (
        <div className="flex flex-wrap gap-2 pt-2 *:flex-auto *:px-2! *:whitespace-nowrap">
          {maySettle && !selesai && (
            <Button
              size="sedang"
              busy={sibuk && 'Melunasi bill'}
              onClick={() => void terimaBayarTamu(payment, withApproval)}
            >
              {isSaid ? 'Terima' : 'Coba lunasi lagi'}
            </Button>
          )}
          {maySettle && isSaid && selesai?.lunasQris && surplus < payment.nominal && (
            <Button
              size="sedang"
              className="basis-full"
              disabled={sibuk}
              onClick={() => void tandaiDiterima(payment, selesai.lunasQris!)}
            >
              Sudah lunas QRIS, tandai diterima
            </Button>
          )}
          {selesai?.bon && wayOn(alasan ?? '', 'text-tinta', onLeave)}
          {!selesai && (
            <Button size="sedang" disabled={sibuk || bill.busy} onClick={bill.open}>
              Buka bill
            </Button>
          )}
          {maySettle && isSaid && (
            <Button size="sedang" disabled={sibuk} onClick={() => setStep('tolak')}>
              Tolak
            </Button>
          )}
          {maySettle && (!isSaid || selesai) && (
            <Button size="sedang" disabled={sibuk} onClick={() => setStep('manual')}>
              Selesai manual
            </Button>
          )}
        </div>
      )}
      {bill.question}
      {pinPad}
    </>
  );
}

/** The amount is what the cashier looks for in the bank's list. */
function Title({ payment }: { payment: PembayaranTamu }) {
  const amount = formatRupiah(payment.nominal);
  const [before, after] = guestPaymentTitle(payment).split(amount);
  return (
    <h2 className="text-judul font-tebal text-balance">
      {before}
      <span className="text-layar whitespace-nowrap">{amount}</span>
      {after}
    </h2>
  );
}

function ManualNote({
  payment,
  isBusy,
  onBack,
}: {
  payment: PembayaranTamu;
  isBusy: boolean;
  onBack: () => void;
}) {
  const [note, setNote] = useState('');
  const trimmed = note.trim();
  return (
    <form
      className="flex flex-col gap-2 pt-2"
      onSubmit={(event) => {
        event.preventDefault();
        if (trimmed) void selesaiManualBayarTamu(payment, trimmed);
      }}
    >
      <TextField
        label="Catatan"
        placeholder="misalnya kelebihan dikembalikan tunai"
        maxLength={200}
        autoFocus
        value={note}
        onChange={setNote}
      />
      <div className="flex gap-2 *:flex-1">
        <Button kind="polos" size="sedang" onClick={onBack}>
          Batal
        </Button>
        <Button kind="aksi" size="sedang" type="submit" disabled={!trimmed} busy={isBusy && 'Menyimpan'}>
          Simpan catatan
        </Button>
      </div>
    </form>
  );
}

/** Leads to the bill at the counter, unless that would cost what is being rung up there. */
function useOpenGuestBill(payment: PembayaranTamu, onOpened: () => void) {
  const { openBill, question } = useBillIntoCart();
  const { save, busy, error } = useSave(async () => {
    const { findStillOwed } = await import('@/services/payment/assess-guest-payment');
    const orderId = await findStillOwed(payment);
    if (!orderId) throw new Error('Bill ini sudah tidak terbuka di tablet.');
    await openBill(orderId, { onReady: onOpened });
  });
  return { busy, error, question, open: () => save() };
}

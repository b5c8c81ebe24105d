/*
 * Shows one deposit together with the buttons that decide about it. The card only reads the hold
 * and its state, while Decisions passes each answer straight to a function of the store; whether
 * one is running, and the message about it, are read from `state`. A hold with `cek_uang` set gets
 * a warning, one more button and another layout. Without the permission to settle payments a
 * sentence takes the place of the buttons.
 */
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { TextField } from '@/components/ui/TextField';
import {
  DEFAULT_REJECT_REASON,
  formatHoldSchedule,
  splitUniqueDigits,
  type DepositHold,
  type DepositHoldState,
} from '@/lib/floor/online-deposit';
import { formatRupiah } from '@/lib/money/money';
import { useHasPermission } from '@/stores/hak-akses';
import { terimaDpReservasi, tolakDpReservasi, uangAdaDpReservasi } from '@/stores/online-deposits';

const MAX_REASON = 200;

/** The exact amount is the largest thing: its last digits tell this guest's transfer from all others. */
export function DepositHoldCard({ hold, state }: { hold: DepositHold; state: DepositHoldState | undefined }) {
  // The amount is printed in two parts so that only its last digits are marked; when `unique` is
  // empty, no mark is drawn.
  const { start, unique } = splitUniqueDigits(hold.dp_nominal);
  // With a deposit of 50.000, a `received` of null or 50.000 shows no notice, 45.000 is named in
  // it, and 0 reads "tidak terbaca".
  const { nominal_penyedia: received, cek_uang: isLate } = hold;
  // Empty parts are filtered out before joining, so no stray comma is left: table 7 without a room
  // gives "Meja 7". The line with guests and phone number does the same with its dots.
  const place = [hold.table_number && `Meja ${hold.table_number}`, hold.room_name].filter(Boolean).join(', ');
  const guests = hold.jumlah_orang ? `${hold.jumlah_orang} orang` : '';
  return (
    <section
      // Three answers to a late one leave no room for words beside them.
      className={`grid gap-3 rounded-kartu bg-kertas px-4 py-3 inset-ring-2 inset-ring-dp @4xl:items-center @4xl:gap-x-5 ${isLate ? '@4xl:grid-cols-[auto_minmax(0,1fr)] @4xl:*:last:col-span-full' : '@4xl:grid-cols-[auto_minmax(0,1fr)_auto]'}`}
    >
      <div>
        <h2 className="text-label font-tebal text-dp">DP reservasi menunggu dicek</h2>
        <p className="text-uang font-tebal tracking-tight whitespace-nowrap">
          {start}
          {unique && (
            <mark className="rounded-tanda bg-awas-muda px-0.5 text-awas inset-shadow-[0_-3px_0_var(--color-awas)]">
              {unique}
            </mark>
          )}
        </p>
      </div>
      <div className="min-w-0 text-label">
        <p className="text-isi">
          <b className="font-tebal">{hold.nama || 'Tamu'}</b> · {formatHoldSchedule(hold)}
        </p>
        <p className="text-tinta-2">{[place, guests, hold.hp].filter(Boolean).join(' · ')}</p>
        {received !== null && received !== hold.dp_nominal && (
          <p className="font-tegas text-awas">
            Uang masuk dari QRIS otomatis {received > 0 ? formatRupiah(received) : 'tidak terbaca'}. Terima
            memakai angka itu sebagai DP.
          </p>
        )}
        {isLate && (
          <p className="font-tegas text-awas">
            Tidak dicek sampai batas, meja sudah dilepas. Uang ada: jadikan reservasi bila meja masih kosong,
            atau kembalikan.
          </p>
        )}
        {hold.catatan && <p>Catatan tamu: {hold.catatan}</p>}
        <p>Cocokkan nominal persis di mutasi QRIS aplikasi bank atau merchant, lalu Terima.</p>
        {state?.alasan && <p className="font-tegas text-bahaya">{state.alasan}</p>}
      </div>
      <Decisions hold={hold} isBusy={state?.sibuk === true} />
    </section>
  );
}

function Decisions({ hold, isBusy }: { hold: DepositHold; isBusy: boolean }) {
  // Both hooks stand before the first return, because React needs the same hooks in the same order
  // in each render.
  const maySettle = useHasPermission('can_settle_payment');
  // Null means that the answers are shown. A string keeps the form for the reason open, even one
  // that has been emptied, so the test below is against null and not for an empty text. "Batal"
  // sets null again and drops what was typed.
  const [reason, setReason] = useState<string | null>(null);
  // Either false or the text for the button that carries out the main step; the buttons beside it
  // are just disabled by `isBusy`.
  const busy = isBusy && 'Memproses...';
  if (!maySettle) {
    return <p className="text-label text-tinta-2">Minta kasir yang berhak menerima pembayaran.</p>;
  }
  if (reason !== null) {
    return (
      <div className="grid gap-2">
        <TextField
          label="Alasan DP tidak ada"
          value={reason}
          maxLength={MAX_REASON}
          disabled={isBusy}
          onChange={setReason}
        />
        <div className="flex gap-2 *:flex-auto">
          <Button disabled={isBusy} onClick={() => setReason(null)}>
            Batal
          </Button>
          <Button kind="hapus" busy={busy} onClick={() => void tolakDpReservasi(hold, reason)}>
            Lepas meja
          </Button>
        </div>
      </div>
    );
  }
  // "Tidak ada" sends nothing yet: it opens the form with the default reason filled in. A late
  // hold has three answers and another one two, but the last button calls the same function for
  // both and differs only in its words.
  return (
    <div className="flex flex-wrap gap-2 *:flex-auto">
      <Button disabled={isBusy} onClick={() => setReason(DEFAULT_REJECT_REASON)}>
        Tidak ada
      </Button>
      {hold.cek_uang && (
        <Button disabled={isBusy} onClick={() => void uangAdaDpReservasi(hold)}>
          Uang ada, kembalikan
        </Button>
      )}
      <Button kind="aksi" busy={busy} className="@4xl:min-w-40" onClick={() => void terimaDpReservasi(hold)}>
        {hold.cek_uang ? 'Jadikan reservasi' : 'Terima'}
      </Button>
    </div>
  );
}

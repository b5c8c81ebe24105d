/*
 * Refuses a whole line or part of it, with a reason, and takes one of three routes when saved. An
 * unpaid line goes through approval and then tolakBarang; a paid one for which whatDebtLoses finds
 * something goes to rejectOwedItem; any other paid one goes to rejectPaidItem. The first two
 * report to onSelesai at once and return null. The third returns a result, which replaces the form
 * with a confirmation, and onSelesai follows when that is closed. An unpaid line on a locked bill
 * gets an explanation instead of the form.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { FormSheet } from '@/components/ui/FormSheet';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { Notice } from '@/components/ui/Notice';
import { Stepper } from '@/components/ui/Stepper';
import { TextArea } from '@/components/ui/TextField';
import { showToast } from '@/components/ui/Toast';
import { useSave } from '@/components/use-save';
import { useWithApproval } from '@/components/use-with-approval';
import { formatRupiah } from '@/lib/money/money';
import { formatQtyTimesSign } from '@/lib/money/quantity';
import { GaveUpWaiting, whilePeopleWait } from '@/lib/server-wait';
import { picuSinkronSegera } from '@/lib/sync-request';
import { approveItemCancellation } from '@/services/accounts/rights/order-approval';
import { ALASAN_TOLAK, lockedBillQuery, tolakBarang } from '@/services/bills/reject-item';
import { owedItemQuery, rejectOwedItem, whatDebtLoses } from '@/services/bills/reject-owed-item';
import { refusalIdOf, rejectPaidItem } from '@/services/kitchen/menu-change';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAuthStore } from '@/stores/auth.store';

/**
 * Not a reason in itself: choosing it opens the text field, and the typed text is sent instead.
 */
const OTHER = 'Lainnya';
/**
 * Shown for a paid line when owedItemQuery has no text of its own to give.
 */
const PAID =
  'Menu ini sudah dibayar. Uangnya masuk saldo member pembeli, lalu pembeli memilih ganti menu lain atau simpan ke saldo. Butuh internet.';

interface Outcome {
  /** Nothing of the shown quantity is left. */
  habis: boolean;
  /**
   * True only when the money went to a balance. A line sold on account reports false here even
   * though the sheet was opened with lunas set.
   */
  lunas: boolean;
}

/**
 * The kitchen can't make a dish. Unpaid it leaves the bill; sold on account, its guest owes less; paid, its money
 * goes to the buyer's balance.
 */
export function RejectItemSheet({
  line,
  orderId,
  lunas = false,
  onBatal,
  onSelesai,
}: {
  /** Its quantity is what can still be refused. */
  line: { id: string; name: string; quantity: number; satuan: string | null };
  orderId: string;
  lunas?: boolean;
  onBatal: () => void;
  onSelesai: (outcome: Outcome) => void;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id);
  // What is shown stays, whatever happens to the line meanwhile.
  const [{ id, name, quantity, satuan }] = useState(line);
  // Made once when the sheet opens and kept in state, so saving again after an error sends the
  // same id, not a second refusal.
  const [requestId] = useState(() => refusalIdOf(line.id));
  const [count, setCount] = useState(quantity);
  const [choice, setChoice] = useState<string>(ALASAN_TOLAK[0]);
  const [typed, setTyped] = useState('');
  const { withApproval, pinPad } = useWithApproval();
  // Only whole numbers above one can be split: 3 portions get a stepper, while 1, 1.5 or a line
  // with a satuan is refused whole. There count never leaves quantity, so isAll stays true.
  const isCounted = !satuan && Number.isInteger(quantity) && quantity > 1;
  const isAll = count === quantity;
  // Trimmed before its length is checked, so spaces can't make up the three characters that save
  // asks for.
  const reason = choice === OTHER ? typed.trim() : choice;
  const refused = { order_item_id: id, quantity: count };
  // The question includes the count, so each step of the stepper may change the answer.
  // keepPreviousData leaves the former text standing until the new one arrives, instead of a
  // blank.
  const owed = useQuery({
    ...owedItemQuery(orderId, refused),
    enabled: lunas,
    placeholderData: keepPreviousData,
  });
  // Only an unpaid line can be stopped by a locked bill, so a paid one never asks.
  const locked = useQuery({ ...lockedBillQuery(orderId), enabled: !lunas });

  const { save, busy, error, result, forget } = useSave(async () => {
    if (reason.length < 3) throw new Error('Pilih alasan atau tulis alasan lain.');
    if (!userId) return null;
    // Asked afresh at the moment of saving. The text on screen may belong to an earlier count and
    // doesn't choose the route.
    if (lunas && (await whatDebtLoses(orderId, refused))) {
      // Read straight from the store, because the shift matters only at this moment and needn't
      // redraw the sheet when it changes.
      const { activeShift } = useActiveShiftStore.getState();
      const refusal = {
        refundId: requestId,
        orderId,
        userId,
        reason,
        activeShiftId: activeShift?.id ?? null,
      };
      await withApproval((approvedBy) => rejectOwedItem({ ...refusal, line: refused, approvedBy }));
      onSelesai({ habis: isAll, lunas: false });
      return null;
    }
    // Approval comes before anything is written on the two routes below. On the route above, the
    // write itself runs inside withApproval.
    const request = { userId, orderId, lines: [{ name, quantity: count, satuan }], reason };
    const approvedBy = await withApproval((given) => approveItemCancellation(request, given));
    // The count is passed on only for a part: 2 of 3 sends 2, 3 of 3 sends undefined.
    if (!lunas) {
      await tolakBarang(id, reason, { userId, approvedBy }, isAll ? undefined : count);
      onSelesai({ habis: isAll, lunas: false });
      return null;
    }
    // The promise is kept because three places follow this one request: the sync, the waiting and
    // the later toast. jumlah is left out for a line with a satuan, which is always refused whole.
    const refusing = rejectPaidItem({
      id: requestId,
      order_id: orderId,
      order_item_id: id,
      ...(satuan ? {} : { jumlah: count }),
      alasan: reason,
      user_id: userId,
      ...(approvedBy ? { approved_by: approvedBy } : {}),
    });
    // Hangs on the request and not on the waiting, so the sync also starts when the answer comes
    // late. The empty handler only keeps this branch from raising an unhandled rejection; the
    // failure itself is reported below.
    void refusing.then(picuSinkronSegera, () => undefined);
    // Giving up ends the waiting, not the request. tellLater then announces how it ended, and the
    // error is still thrown on so that the form shows it.
    return whilePeopleWait(() => refusing).catch((failure: unknown) => {
      if (failure instanceof GaveUpWaiting) tellLater(name, refusing);
      throw failure;
    });
  });

  if (result) {
    // Used by the button and by closing alike, since the caller must learn of the refusal
    // whichever way the sheet goes.
    const finish = () => onSelesai({ habis: isAll, lunas: true });
    return (
      <BottomSheet
        title={`${name} ditolak`}
        onClose={finish}
        footer={
          <Button kind="aksi" className="w-full" onClick={finish}>
            Selesai
          </Button>
        }
      >
        <div className="flex flex-col gap-3">
          <Notice tone="baik">
            {formatRupiah(result.nilai)} masuk saldo member {result.pembeli || 'pembeli'}. Tidak ada uang
            keluar dari laci.
          </Notice>
          <p className="text-tinta-2">
            Pembeli memilih di HP: ganti menu lain atau simpan ke saldo. Bila pembeli bertanya ke kasir,
            pilihkan di daftar Menu ditolak.
          </p>
        </div>
      </BottomSheet>
    );
  }
  if (locked.data) {
    return (
      <ModalDialog title={`${name} tidak bisa ditolak`} closeLabel="Kembali" onClose={onBatal}>
        <Notice>
          Harga pesanan ber-DP sudah dikunci. Setelah notanya dibayar, kembalikan uang menu ini lewat Retur
          Sebagian.
        </Notice>
      </ModalDialog>
    );
  }
  // A disabled query stays pending, so without the check on lunas the form for a paid line would
  // never appear. For an unpaid one, nothing is drawn until it is known whether the bill is
  // locked.
  if (!lunas && locked.isPending) return null;
  return (
    <FormSheet
      danger
      title={`Tolak ${name}?`}
      saveLabel={isAll ? 'Tolak' : `Tolak ${count}`}
      busyLabel="Menyimpan…"
      saving={{ save, busy, error }}
      onClose={onBatal}
    >
      <div className="flex flex-col gap-3">
        <p className="text-pretty text-tinta-2">
          {!lunas && 'Menu ini tidak dibuat dan tidak masuk tagihan. Pembeli melihat alasannya di HP.'}
          {lunas && !owed.isPending && (owed.data ?? PAID)}
        </p>
        {isCounted ? (
          <div className="flex items-center justify-between gap-3">
            <div className="min-w-0 text-balance">
              <p className="font-tegas">Berapa yang ditolak? Sisa {quantity}</p>
              {!isAll && <p className="text-label text-tinta-2">{quantity - count} tetap dibuat.</p>}
            </div>
            <Stepper
              label="yang ditolak"
              text={`${count} dari ${quantity}`}
              value={count}
              max={quantity}
              disabled={busy}
              onChange={setCount}
            />
          </div>
        ) : (
          <p className="flex justify-between gap-3 font-tegas">
            {name}
            <b className="font-tebal">{formatQtyTimesSign(quantity, satuan)}</b>
          </p>
        )}
        <div role="radiogroup" aria-label="Alasan" className="flex flex-col gap-2">
          <h3 className="text-label text-tinta-2">Alasan</h3>
          {[...ALASAN_TOLAK, OTHER].map((option) => (
            <ChoiceRow
              key={option}
              kind="radio"
              checked={choice === option}
              disabled={busy}
              onSelect={() => {
                // An error about the former reason no longer fits the new one.
                forget();
                setChoice(option);
              }}
            >
              {option}
            </ChoiceRow>
          ))}
        </div>
        {choice === OTHER && (
          <TextArea
            label="Alasan lain"
            hideLabel
            placeholder="Tulis alasannya"
            rows={2}
            maxLength={120}
            autoFocus
            value={typed}
            onChange={setTyped}
          />
        )}
        {pinPad}
      </div>
    </FormSheet>
  );
}

/** The sheet has been closed before the server answered: the money goes back all the same, or is still with the house. */
function tellLater(name: string, refusing: ReturnType<typeof rejectPaidItem>): void {
  // Both outcomes are handled in one then, so a late failure becomes a toast and not an unhandled
  // rejection.
  refusing.then(
    ({ nilai, pembeli }) =>
      showToast(`${name} ditolak. ${formatRupiah(nilai)} masuk saldo member ${pembeli || 'pembeli'}.`),
    () =>
      showToast(
        `${name} belum pasti ditolak. Tolak lagi saat internet tersambung: uangnya kembali sekali saja.`,
        {
          failed: true,
        },
      ),
  );
}

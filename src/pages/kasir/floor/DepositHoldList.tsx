/*
 * Sums up the waiting deposits in one button and opens a sheet with a card for each. The holds,
 * their states and the latest message come from the store; only whether the sheet is open is kept
 * here.
 */
import { useState } from 'react';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { NoticeButton } from '@/components/ui/NoticeButton';
import { useSteadyOrder } from '@/components/use-steady-order';
import { formatRupiah } from '@/lib/money/money';
import { useReservasiOnlineStore } from '@/stores/online-deposits.store';
import { DepositHoldCard } from './DepositHoldCard';

/**
 * Deposits of online bookings that wait for somebody to find the money, and what came of the last one. They come at
 * any moment, so they take no more than a button's room.
 */
export function DepositHoldList() {
  const { menunggu, keadaan, kabar, setKabar } = useReservasiOnlineStore();
  const [isOpen, setOpen] = useState(false);
  // The button counts `menunggu`, while the sheet draws `shown`. A hold that is gone stays there
  // as an invisible card that takes no taps, so the cards below it don't move up under a finger.
  const { shown, isGone } = useSteadyOrder(menunggu, ({ id }) => id, '');
  // With three waiting, the button names the first amount and adds ", dan 2 lagi".
  const [first, ...others] = menunggu;
  // Without this the sheet would open by itself when the next deposit comes after the last one has
  // gone.
  if (isOpen && !first) setOpen(false);
  return (
    <>
      {kabar && (
        <button
          type="button"
          onClick={() => setKabar(null)}
          className="min-h-12 w-full rounded-tombol bg-baik-muda px-4 py-3 text-left text-label font-tegas text-baik"
        >
          {kabar} (ketuk untuk tutup)
        </button>
      )}
      {first && (
        <NoticeButton tone="dp" action="Periksa" onClick={() => setOpen(true)}>
          DP reservasi <b className="font-tebal whitespace-nowrap">{formatRupiah(first.dp_nominal)}</b>{' '}
          menunggu dicek{others.length > 0 && `, dan ${others.length} lagi`}
        </NoticeButton>
      )}
      {isOpen && first && (
        <BottomSheet title="DP reservasi online" onClose={() => setOpen(false)}>
          <div className="flex flex-col gap-3">
            {shown.map((hold) => (
              <div key={hold.id} className={`@container ${isGone(hold) ? 'invisible' : ''}`}>
                <DepositHoldCard hold={hold} state={keadaan[hold.id]} />
              </div>
            ))}
          </div>
        </BottomSheet>
      )}
    </>
  );
}

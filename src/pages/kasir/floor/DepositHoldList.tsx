import { useReservasiOnlineStore } from '@/stores/online-deposits.store';
import { DepositHoldCard } from './DepositHoldCard';

/** Deposits of online bookings that wait for somebody to find the money, and what came of the last one. */
export function DepositHoldList() {
  const { menunggu, keadaan, kabar, setKabar } = useReservasiOnlineStore();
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
      {menunggu.map((hold) => (
        <div key={hold.id} className="@container">
          <DepositHoldCard hold={hold} state={keadaan[hold.id]} />
        </div>
      ))}
    </>
  );
}

import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import type { GuestMoneyWay } from '@/lib/order/guest-payment';
import type { GuestMoneyQuestion as Asked } from './way-to-money';

const WAYS: Readonly<Record<GuestMoneyWay, string>> = {
  campuran: 'Bayar campuran',
  qris: 'Pilih QRIS',
  kartu: 'Lunasi dengan QRIS tamu',
};

/** What is about to be charged has come from the guests' phones already, all of it or a part. */
export function GuestMoneyQuestion({
  text,
  wayOn,
  by,
  toPay,
  left,
  mixBlock,
  onAnswer,
}: Asked & {
  /** Why what is left can't be charged by itself. */
  mixBlock: string;
  onAnswer: (answer: 'wayOn' | 'charge' | null) => void;
}) {
  const isDebt = by === 'credit';
  return (
    <ModalDialog
      stacked
      title={left > 0 ? 'Tagih semuanya?' : 'Tagih sekali lagi?'}
      message={text}
      closeLabel="Kembali"
      onClose={() => onAnswer(null)}
      footer={
        <>
          {wayOn && (
            <Button kind="aksi" onClick={() => onAnswer('wayOn')}>
              <span>
                {WAYS[wayOn]}
                {left > 0 && (
                  <>
                    , sisa <Amount value={left} />
                  </>
                )}
              </span>
            </Button>
          )}
          <Button onClick={() => onAnswer('charge')}>
            <span>
              {isDebt ? 'Tetap jadikan bon' : 'Tetap tagih'} <Amount value={toPay} />
            </span>
          </Button>
        </>
      }
    >
      {left > 0 && !wayOn && mixBlock && <p>{mixBlock}</p>}
      {isDebt && <p>Kalau tetap jadi bon, catat uang tamu dari HP di Piutang, metode QRIS.</p>}
    </ModalDialog>
  );
}

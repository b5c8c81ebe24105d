import { useQuery } from '@tanstack/react-query';
import { X } from 'lucide-react';
import { useState } from 'react';
import { hintFor, summaryOf, alertTitle } from './kitchen-alert-texts';
import { KITCHEN_STATIONS } from '@/lib/printer-roles';
import { messageOf } from '@/lib/message-of';
import { forgottenPrintersQuery } from '@/services/printing/printer.queries';
import { useKitchenPrintStore, type KitchenPrintAlertEntry } from '@/stores/kitchen-print.store';
import { recallPrinter } from '@/stores/recall-printer';
import { ForgottenPrinters } from './ForgottenPrinters';
import { BottomSheet } from './ui/BottomSheet';
import { Button } from './ui/Button';
import { IconButton } from './ui/IconButton';
import { Notice } from './ui/Notice';
import { NoticeButton } from './ui/NoticeButton';
import { showToast } from './ui/Toast';
import { WithAmounts } from './ui/WithAmounts';
import { wayOn } from './ui/WayOn';

/** What the kitchen didn't get, and what has come from outside. Draws nothing when all is well. */
export function KitchenPrintAlerts({
  className = '',
  brief = false,
  isBeside = false,
}: {
  className?: string;
  /** Also a single one takes no more than a button's room, and opens at a touch. */
  brief?: boolean;
  /** In low windows they share their row with other buttons, and only say how many they are. */
  isBeside?: boolean;
}) {
  const entries = useKitchenPrintStore((state) => state.gagal);
  const [isOpen, setOpen] = useState(false);
  const { data: forgotten = [] } = useQuery(forgottenPrintersQuery);
  if (entries.length === 0 && forgotten.length === 0) return null;
  const cards = entries
    .toReversed()
    .map((entry) => <Alert key={`${entry.orderId}:${entry.kabar}`} entry={entry} />);
  return (
    <div role="region" aria-label="Kabar" className={`flex shrink-0 flex-col gap-2 ${className}`}>
      <ForgottenPrinters isBeside={isBeside} />
      {entries.length > 0 &&
        (entries.length === 1 && !brief && !isOpen ? (
          cards
        ) : (
          <Summary entries={entries} isBeside={isBeside} onOpen={() => setOpen(true)} />
        ))}
      {isOpen && (
        <BottomSheet title="Kabar" onClose={() => setOpen(false)}>
          <div className="flex flex-col gap-3">{cards}</div>
        </BottomSheet>
      )}
    </div>
  );
}

/** Whatever the kitchen misses, the counter keeps its room. */
function Summary({
  entries,
  isBeside,
  onOpen,
}: {
  entries: readonly KitchenPrintAlertEntry[];
  isBeside: boolean;
  onOpen: () => void;
}) {
  return (
    <NoticeButton
      tone={entries.every(({ info }) => info) ? 'baik' : 'bahaya'}
      action="Lihat"
      count={isBeside ? entries.length : undefined}
      onClick={onOpen}
    >
      {summaryOf(entries)}
    </NoticeButton>
  );
}

function Alert({ entry }: { entry: KitchenPrintAlertEntry }) {
  const { orderId, pesan, hanyaLabel, kabar = false, info } = entry;
  const isPrinting = useKitchenPrintStore((state) => state.mencetak[orderId] ?? false);
  const { kirim, tutup } = useKitchenPrintStore.getState();
  const printAgain = async () => {
    await recallPrinter(hanyaLabel ? ['label'] : KITCHEN_STATIONS).catch((error: unknown) =>
      showToast(messageOf(error), { failed: true }),
    );
    await kirim(orderId);
  };
  return (
    <Notice tone={info ? 'baik' : 'bahaya'} action={null}>
      <div className="flex items-start gap-2 text-tinta">
        <p className="min-w-0 flex-1 font-tebal">{alertTitle(entry)}</p>
        <IconButton
          label="Tutup"
          icon={<X />}
          className="-my-3 -mr-3"
          onClick={() => tutup(orderId, kabar)}
        />
      </div>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <p className="min-w-0 flex-[1_1_14rem] font-biasa text-tinta max-tegak:text-kecil ceper:text-kecil">
          <WithAmounts size="">{pesan}</WithAmounts>
          {!kabar && ` ${hintFor(entry)}`}
        </p>
        {kabar ? (
          wayOn(pesan)
        ) : (
          <Button
            size="sedang"
            className="text-tinta"
            busy={isPrinting && 'Mencetak'}
            onClick={() => void printAgain()}
          >
            {hanyaLabel ? 'Cetak ulang label' : 'Cetak ulang ke dapur'}
          </Button>
        )}
      </div>
    </Notice>
  );
}

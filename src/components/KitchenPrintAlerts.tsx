import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useAppStore } from '@/stores/app.store';
import { useKitchenPrintStore, type KitchenPrintAlertEntry } from '@/stores/kitchen-print.store';
import { closeStaleOrderNotices } from '@/stores/order-alerts';
import { BottomSheet } from './ui/BottomSheet';
import { Button } from './ui/Button';
import { IconButton } from './ui/IconButton';
import { Notice } from './ui/Notice';
import { NoticeButton } from './ui/NoticeButton';
import { wayOn } from './ui/WayOn';

const OWED_EVERY_MS = 60_000;
const STALE_EVERY_MS = 5000;

/** What the kitchen didn't get, and what has come from outside. Draws nothing when all is well. */
export function KitchenPrintAlerts({
  className = '',
  brief = false,
}: {
  className?: string;
  /** They take no more than a button's room, in low windows beside others, and open at a touch. */
  brief?: boolean;
}) {
  const outletId = useAppStore((state) => state.outlet?.id);
  const entries = useKitchenPrintStore((state) => state.gagal);
  useEffect(() => {
    if (!outletId) return;
    const { muatKabar, muatTertunda } = useKitchenPrintStore.getState();
    void muatKabar().catch(() => undefined);
    return every(OWED_EVERY_MS, () => muatTertunda(outletId));
  }, [outletId]);
  useEffect(() => (outletId ? every(STALE_EVERY_MS, closeStaleOrderNotices) : undefined), [outletId]);
  const [isOpen, setOpen] = useState(false);
  if (entries.length === 0) return null;
  const cards = entries
    .toReversed()
    .map((entry) => <Alert key={`${entry.orderId}:${entry.kabar}`} entry={entry} />);
  return (
    <div role="region" aria-label="Kabar" className={`shrink-0 ${className}`}>
      {entries.length === 1 && !brief && !isOpen ? (
        cards
      ) : (
        <Summary entries={entries} brief={brief} onOpen={() => setOpen(true)} />
      )}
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
  brief,
  onOpen,
}: {
  entries: readonly KitchenPrintAlertEntry[];
  brief: boolean;
  onOpen: () => void;
}) {
  const owed = entries.filter(({ kabar }) => !kabar).length;
  const news = entries.filter(({ kabar }) => kabar);
  // Money that somebody has to give back mustn't hide behind new orders.
  const first = news.find(({ info }) => !info) ?? (news.length === 1 ? news[0] : undefined);
  const others = news.length - (first?.judul ? 1 : 0);
  const text = [
    first?.judul,
    owed > 0 && `${owed} pesanan belum sampai ke dapur`,
    others > 0 && `${others} kabar ${first?.judul ? 'lain' : 'pesanan'}`,
  ]
    .filter(Boolean)
    .join(', ');
  const isGood = entries.every(({ info }) => info);
  if (brief) {
    return (
      <NoticeButton tone={isGood ? 'baik' : 'bahaya'} action="Lihat" count={entries.length} onClick={onOpen}>
        {text}
      </NoticeButton>
    );
  }
  return (
    <Notice
      tone={isGood ? 'baik' : 'bahaya'}
      action={
        <Button size="sedang" className="text-tinta" onClick={onOpen}>
          Lihat
        </Button>
      }
    >
      <p className="text-tinta">{text}</p>
    </Notice>
  );
}

function Alert({ entry }: { entry: KitchenPrintAlertEntry }) {
  const { orderId, pesan, hanyaLabel, kabar = false, info } = entry;
  const isPrinting = useKitchenPrintStore((state) => state.mencetak[orderId] ?? false);
  const { kirim, tutup } = useKitchenPrintStore.getState();
  return (
    <Notice tone={info ? 'baik' : 'bahaya'} action={null}>
      <div className="flex items-start gap-2 text-tinta">
        <p className="min-w-0 flex-1 font-tebal">{titleOf(entry)}</p>
        <IconButton
          label="Tutup"
          icon={<X />}
          className="-my-3 -mr-3"
          onClick={() => tutup(orderId, kabar)}
        />
      </div>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <p className="min-w-0 flex-[1_1_14rem] font-biasa text-tinta max-tegak:text-kecil ceper:text-kecil">
          {pesan}
          {!kabar && ` ${hintFor(entry)}`}
        </p>
        {kabar ? (
          wayOn(pesan)
        ) : (
          <Button
            size="sedang"
            className="text-tinta"
            busy={isPrinting && 'Mencetak'}
            onClick={() => void kirim(orderId)}
          >
            {hanyaLabel ? 'Cetak ulang label' : 'Cetak ulang ke dapur'}
          </Button>
        )}
      </div>
    </Notice>
  );
}

function titleOf({ judul, kabar, hanyaLabel, mungkinTercetak, nomor }: KitchenPrintAlertEntry): string {
  if (judul) return judul;
  if (mungkinTercetak) return `${hanyaLabel ? 'Label pesanan' : 'Pesanan'} ${nomor} mungkin sudah tercetak`;
  if (kabar) return `Kabar pesanan ${nomor} belum sampai ke dapur`;
  return hanyaLabel ? `Label pesanan ${nomor} belum tercetak` : `Pesanan ${nomor} belum sampai ke dapur`;
}

function hintFor({ hanyaLabel, mungkinTercetak }: KitchenPrintAlertEntry): string {
  if (mungkinTercetak) return 'Lihat dulu apakah kertasnya sudah keluar. Cetakan ulangnya menyebut itu juga.';
  return hanyaLabel
    ? 'Periksa printer label dan kertasnya lalu cetak ulang. Kertas dapurnya sudah keluar.'
    : 'Periksa printer dan kertasnya lalu cetak ulang. Sementara itu sampaikan pesanannya langsung ke dapur.';
}

/** At once, and then again and again. */
function every(ms: number, task: () => Promise<void>): () => void {
  const run = () => void task().catch(() => undefined);
  run();
  const timer = setInterval(run, ms);
  return () => clearInterval(timer);
}

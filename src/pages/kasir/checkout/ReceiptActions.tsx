import { useQuery } from '@tanstack/react-query';
import { Image, Link, MessageCircle, Printer } from 'lucide-react';
import { lazy, Suspense, useState } from 'react';
import { ResultLine } from '@/components/ui/ResultLine';
import { Button } from '@/components/ui/Button';
import { useShareReceipt } from '@/components/use-share-receipt';
import { receiptQrQuery } from '@/services/printing/receipt.queries';
import type { ReceiptShareInfo } from '@/services/printing/receipt-share';
import { useAuthStore } from '@/stores/auth.store';
import { useHasPermission } from '@/stores/hak-akses';
import { useReceiptPrintStore } from '@/stores/receipt-print.store';

const WhatsAppReceiptDialog = lazy(async () => {
  const { WhatsAppReceiptDialog: Dialog } = await import('@/components/WhatsAppReceiptDialog');
  return { default: Dialog };
});

/** Every way to give the guest a receipt. */
export function ReceiptActions({ orderId, info }: { orderId: string; info?: ReceiptShareInfo | null }) {
  const user = useAuthStore((state) => state.currentUser);
  const mayReprint = useHasPermission('can_reprint');
  const state = useReceiptPrintStore(({ per }) => per[orderId]);
  const { cetak, pernahTercetak, isNew } = useReceiptPrintStore.getState();
  // The browser's history leads to sales of other days, too.
  const isOld = !isNew(orderId);
  const [isWriting, setWriting] = useState(false);
  const actorId = user?.id ?? null;
  const { share, sharing, error } = useShareReceipt({ isResend: isOld, actorId });
  const isCopy = isOld || pernahTercetak(orderId);
  const isRefused = isCopy && !mayReprint;
  return (
    <div className="flex flex-col gap-2">
      <div
        className={`grid gap-2 *:gap-1.5 *:px-1! ${info?.url ? 'auto-rows-fr grid-cols-[minmax(0,1fr)_9.75rem] gap-x-3' : 'grid-cols-2'}`}
      >
        {info?.url && <ReceiptQr url={info.url} />}
        <Button
          size="sedang"
          icon={<Printer className="size-5 shrink-0" aria-hidden />}
          disabled={isRefused || state?.status === 'mencetak'}
          onClick={() => void cetak(orderId, { ulang: isCopy, actorId, diminta: true })}
        >
          {isCopy ? 'Cetak lagi' : 'Cetak struk'}
        </Button>
        <Button
          size="sedang"
          icon={<MessageCircle className="size-5 shrink-0" aria-hidden />}
          disabled={!info}
          onClick={() => setWriting(true)}
        >
          WhatsApp
        </Button>
        <Button
          size="sedang"
          icon={<Image className="size-5 shrink-0" aria-hidden />}
          busy={sharing === 'gambar' && 'Bagikan gambar'}
          disabled={!info || sharing !== null}
          onClick={() => share(info!, 'gambar')}
        >
          Bagikan gambar
        </Button>
        <Button
          size="sedang"
          icon={<Link className="size-5 shrink-0" aria-hidden />}
          busy={sharing === 'link' && 'Bagikan link'}
          disabled={!info?.url || sharing !== null}
          onClick={() => share(info!, 'link')}
        >
          Bagikan link
        </Button>
      </div>
      {isRefused && (
        <p className="text-kecil text-tinta-2">
          Salinan kedua butuh hak cetak ulang. Kirim lewat WhatsApp atau QR.
        </p>
      )}
      <ResultLine error={error} />
      {isWriting && info && (
        <Suspense fallback={null}>
          <WhatsAppReceiptDialog
            info={info}
            isResend={isOld}
            actorId={actorId}
            onClose={() => setWriting(false)}
          />
        </Suspense>
      )}
    </div>
  );
}

/** Whole beside the ways to give a receipt: no guest waits until somebody has scrolled to it. */
function ReceiptQr({ url }: { url: string }) {
  const { data: picture } = useQuery(receiptQrQuery(url));
  return (
    <figure className="row-span-4 flex flex-col items-center justify-center gap-1">
      <div className="aspect-square w-full max-w-65 rounded-tombol bg-baki pendek:max-w-48">
        {picture && <img src={picture} alt="QR struk digital" className="size-full rounded-tombol" />}
      </div>
      <figcaption className="text-label font-tebal">Struk digital</figcaption>
    </figure>
  );
}

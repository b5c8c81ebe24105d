import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { ResultLine } from '@/components/ui/ResultLine';
import { messageOf } from '@/lib/message-of';
import { formatQty, formatQtyTimesSign } from '@/lib/money/quantity';
import { dishName } from '@/lib/order/dish-name';
import { MoneyRow } from '@/pages/kasir/Money';
import { RejectItemSheet } from '@/pages/kasir/dapur/RejectItemSheet';
import type { PayGate } from '@/services/bills/pay-gate';
import type { UnmadeLine } from '@/services/kitchen/kitchen-queue';
import { remainingPortions } from '@/services/kitchen/queue-groups';
import { useBillPayGate } from './use-bill-pay-gate';

/** Guests pay a saved bill once, and only what was made for them: what is still open is settled first. */
export function BillPayGate({
  orderId,
  onPassed,
  onBack,
}: {
  orderId: string;
  onPassed: () => void;
  onBack: () => void;
}) {
  const { gate, unread, rejected, canReject, busy, error, ...answers } = useBillPayGate(
    orderId,
    onPassed,
    onBack,
  );
  // A bill that was loaded anew may come under an open sheet.
  const close = { closeLabel: 'Kembali', onClose: onBack, busy, aboveSheets: true };
  if (!gate) {
    return unread && <ModalDialog title="Nota belum bisa diperiksa" message={messageOf(unread)} {...close} />;
  }
  if (rejected) {
    return (
      <RejectItemSheet
        line={{ ...rejected, quantity: remainingPortions(rejected) }}
        orderId={orderId}
        onBatal={answers.keep}
        onSelesai={answers.reloadAfterRejection}
      />
    );
  }
  switch (gate.jenis) {
    case 'lolos':
      return null;
    case 'selesai':
      return (
        <ModalDialog
          title="Tidak ada yang perlu dibayar"
          message="Bill ini sudah dibayar, dibatalkan atau tidak berisi menu lagi."
          {...close}
          onClose={answers.leaveDone}
        />
      );
    case 'satukan':
      return (
        <ModalDialog
          title={`Tagih semua pesanan ${gate.kode ?? 'tagihan ini'}`}
          message={`Pembeli memesan ${gate.orders.length} kali dengan bayar nanti. Semua nota disatukan lalu dibayar sekali dengan satu struk.`}
          {...close}
          footer={
            <Button kind="aksi" busy={busy && 'Menyatukan…'} onClick={answers.merge}>
              Satukan dan tagih
            </Button>
          }
        >
          <OrdersToMerge {...gate} />
          <ResultLine error={error} />
        </ModalDialog>
      );
    case 'belum':
      return (
        <ModalDialog
          title="Masih ada menu yang belum dibuat"
          message={
            canReject
              ? 'Tandai dulu setiap menu di bawah. Menu yang sudah dibuat ikut ditagih. Menu yang ditolak tidak ditagih.'
              : 'Tandai dulu setiap menu di bawah, juga yang habis: pesanan ber-DP dibayar seperti saat dipesan. Setelah dibayar, kembalikan uang menu yang habis lewat Retur Sebagian di Riwayat Transaksi.'
          }
          {...close}
          stacked
          footer={
            gate.lines.length > 1 && (
              <Button kind="aksi" disabled={busy} onClick={() => answers.markMade(gate.lines)}>
                Tandai semua sudah dibuat
              </Button>
            )
          }
        >
          <ul className="-mx-2 divide-y divide-garis">
            {gate.lines.map((line) => (
              <UnmadeDish
                key={line.id}
                line={line}
                busy={busy}
                onMade={() => answers.markMade([line])}
                onReject={canReject && (() => answers.reject(line))}
              />
            ))}
          </ul>
          <ResultLine error={error} />
        </ModalDialog>
      );
  }
}

function OrdersToMerge({ orders }: Extract<PayGate, { jenis: 'satukan' }>) {
  return (
    <dl>
      {orders.map(({ id, number, total }) => (
        <MoneyRow key={id} label={`#${number}`} value={total} />
      ))}
      <MoneyRow label="Jumlah sementara" value={orders.reduce((sum, { total }) => sum + total, 0)} strong />
    </dl>
  );
}

function UnmadeDish({
  line,
  busy,
  onMade,
  onReject,
}: {
  line: UnmadeLine;
  busy: boolean;
  onMade: () => void;
  /** False for dishes that can't be refused. */
  onReject: (() => void) | false;
}) {
  const left = remainingPortions(line);
  return (
    <li className="flex flex-wrap items-center gap-x-3 gap-y-1 px-2 py-2">
      <b className="min-w-8 font-tebal">{formatQtyTimesSign(left, line.satuan)}</b>
      <span className="min-w-32 flex-1 wrap-break-word">
        {dishName(line)}
        <span className="block text-label text-tinta-2">
          {line.porsi > 0 ? (
            `${formatQty(line.porsi)} sudah jadi dan ditagih, sisa ${formatQty(left)}`
          ) : (
            <Amount value={line.subtotal} size="baris" />
          )}
        </span>
      </span>
      <span className="ml-auto flex gap-1">
        {onReject && (
          <Button size="sedang" kind="polos" className="px-3!" disabled={busy} onClick={onReject}>
            Tolak
          </Button>
        )}
        <Button size="sedang" className="px-3!" disabled={busy} onClick={onMade}>
          Sudah dibuat
        </Button>
      </span>
    </li>
  );
}

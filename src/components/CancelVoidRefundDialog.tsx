import { billToApprove } from '@/lib/order/to-approve';
import { type PaymentMethod, paymentMethodLabel } from '@/lib/money/payment-methods';
import type { OrderType } from '@/lib/order/order-values';
import { useState } from 'react';
import type { Approval } from '@/lib/people/approval';
import { formatRupiah } from '@/lib/money/money';
import { depositApplied } from '@/lib/money/order-totals';
import { refundMoneyInstruction, type OrderAction } from '@/lib/money/refund-instruction';
import { bagianSaldoNota, uangDiserahkan } from '@/services/order/undo/undo-rules';
import { useAuthStore } from '@/stores/auth.store';
import { Button } from './ui/Button';
import { ChoiceRow } from './ui/ChoiceRow';
import { ModalDialog } from './ui/ModalDialog';
import { Notice } from './ui/Notice';
import { TextArea } from './ui/TextField';
import { WithAmounts } from './ui/WithAmounts';
import { useOrderApproval } from './use-order-approval';
import { useTask } from './use-task';
import { useWithApproval } from './use-with-approval';

const ACTIONS = {
  cancel: {
    title: 'Batalkan Pesanan',
    verb: 'membatalkan pesanan',
    permission: 'can_cancel_order',
    description: 'Pesanan yang belum dibayar dibatalkan seluruhnya dan dapur berhenti memprosesnya.',
  },
  void: {
    title: 'Void Transaksi',
    verb: 'melakukan void',
    permission: 'can_void_order',
    description:
      'Transaksi lunas dari shift yang masih berjalan dibatalkan. Stok dan poin dikembalikan. Uang tunai dikembalikan dari laci shift transaksi itu. Untuk QRIS, kartu atau transfer, kembalikan dananya secara manual.',
  },
  refund: {
    title: 'Refund Transaksi',
    verb: 'melakukan refund',
    permission: 'can_refund',
    description:
      'Uang transaksi dikembalikan ke tamu dan dicatat sebagai retur. Penjualannya tetap tercatat. Bisa untuk transaksi dari shift mana pun. Uang tunai keluar dari laci shift yang sedang berjalan.',
  },
} as const;

const OTHER = 'Lainnya';
const CANCEL_REASONS = [
  'Pesanan salah input',
  'Tamu batal',
  'Pesanan ganda / duplikat',
  'Kelebihan bayar',
  'Uji coba atau latihan',
  OTHER,
] as const;

export interface ActedOrder {
  id: string;
  local_order_number: string;
  total: number;
  order_type: OrderType;
  deposit_amount?: number;
  tip_amount?: number;
  payment_method?: PaymentMethod | null;
  dp_saldo?: number;
  paid_in_app?: string | null;
}

interface CancelVoidRefundDialogProps {
  action: OrderAction;
  order: ActedOrder;
  /** The user may not see amounts before somebody has approved. */
  hideMoney?: boolean;
  payments?: readonly { metode: string; jumlah: number }[];
  note?: string;
  intro?: string;
  onClose: () => void;
  onConfirm: (reason: string, approvedBy: Approval | null) => Promise<void>;
}

/** Reason, approval, and a last look at the money before an order is undone. */
export function CancelVoidRefundDialog({
  action,
  order,
  hideMoney = false,
  payments = [],
  note,
  intro,
  onClose,
  onConfirm,
}: CancelVoidRefundDialogProps) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? null);
  const [step, setStep] = useState<'form' | 'confirm'>('form');
  const [chosen, setChosen] = useState<string>(CANCEL_REASONS[0]);
  const [detail, setDetail] = useState('');
  const [approver, setApprover] = useState<Approval | null>(null);
  const { run, busy: isBusy, error, forget } = useTask((task: () => Promise<void>) => task());
  const { title, verb, permission, description } = ACTIONS[action];
  const approval = useOrderApproval(action, order.id);
  const { askSuperior, withApproval, pinPad } = useWithApproval();

  const reason = chosen === OTHER ? `${OTHER}: ${detail.trim()}` : chosen;
  const isShown = !hideMoney || approver !== null;
  const summary = isShown ? summaryOf(order) : '';
  const money = isShown ? moneyText(action, order, payments) : null;

  const next = () =>
    run(async () => {
      if (chosen === OTHER && !detail.trim()) {
        throw new Error('Wajib isi keterangan untuk alasan "Lainnya".');
      }
      const { needsPin, own } = await approval.ask();
      const given = needsPin
        ? await askSuperior(`Masukkan PIN owner atau manajer yang berhak ${verb}.`, {
            right: permission,
            title: `Persetujuan ${title}`,
            details: [
              billToApprove(order),
              ...(hideMoney ? [] : [['Total', formatRupiah(order.total)] as const]),
              ['Alasan', reason],
            ],
          })
        : own;
      if (needsPin && !given) return;
      setApprover(given);
      setStep('confirm');
    });

  const header = `Nota #${order.local_order_number}${summary && ` · ${summary}`}`;
  if (step === 'confirm') {
    const value = summary && action !== 'cancel' ? ` senilai ${summary}` : '';
    const question = { cancel: 'Batalkan pesanan', void: 'Void transaksi', refund: 'Refund transaksi' }[
      action
    ];
    return (
      <ModalDialog
        title={
          <>
            {question} <span className="whitespace-nowrap">#{order.local_order_number}</span>
            {value}?
          </>
        }
        message="Langkah ini tidak bisa diurungkan."
        closeLabel="Kembali"
        busy={isBusy}
        onClose={() => setStep('form')}
        footer={
          <Button
            kind="hapus"
            busy={isBusy && 'Menyimpan...'}
            onClick={() =>
              run(async () => {
                // A rule that is newer than this dialog still gets its PIN.
                await withApproval((given) => onConfirm(reason, given ?? approver));
                onClose();
              })
            }
          >
            Ya, Lanjutkan
          </Button>
        }
      >
        {money && (
          <Notice tone="awas">
            <WithAmounts size="text-layar">{money}</WithAmounts>
          </Notice>
        )}
        {note && <p className="text-label">{note}</p>}
        <p className="text-label text-tinta-2">Alasan: {reason}</p>
        {approver && (
          <p className="text-label text-tinta-2">
            {approver === userId
              ? 'Anda menyetujuinya sendiri sebagai owner atau manajer yang berhak.'
              : 'Disetujui dengan PIN owner atau manajer.'}
          </p>
        )}
        {error && <Notice tone="bahaya">{error}</Notice>}
        {pinPad}
      </ModalDialog>
    );
  }
  return (
    <ModalDialog
      title={title}
      message={header}
      role="dialog"
      closeLabel="Tutup"
      onClose={onClose}
      footer={
        <Button
          kind="aksi"
          busy={isBusy && 'Memeriksa...'}
          disabled={chosen === OTHER && !detail.trim()}
          onClick={() => next()}
        >
          Lanjut
        </Button>
      }
    >
      {intro && <Notice tone="awas">{intro}</Notice>}
      <p className="text-label text-tinta-2">
        {description}
        {action === 'cancel' && order.order_type === 'dine_in' && ' Meja kembali kosong.'}
        {approval.needsPin && ' Perlu PIN owner atau manajer.'}
      </p>
      <div role="radiogroup" aria-label="Alasan" className="flex flex-col gap-2">
        {CANCEL_REASONS.map((option) => (
          <ChoiceRow
            key={option}
            kind="radio"
            checked={chosen === option}
            onSelect={() => {
              forget();
              setChosen(option);
            }}
          >
            {option}
          </ChoiceRow>
        ))}
      </div>
      {chosen === OTHER && <TextArea label="Keterangan (wajib)" value={detail} onChange={setDetail} />}
      {error && <Notice tone="bahaya">{error}</Notice>}
      {pinPad}
    </ModalDialog>
  );
}

function summaryOf(order: ActedOrder): string {
  const { total } = order;
  if (total <= 0) return '';
  const deposit = depositApplied(order);
  if (deposit > 0) {
    return `${formatRupiah(total)} termasuk ${order.dp_saldo ? 'saldo member' : 'DP'} ${formatRupiah(deposit)}`;
  }
  const method = order.payment_method ? ` dibayar ${paymentMethodLabel(order.payment_method)}` : '';
  return formatRupiah(total) + method;
}

function moneyText(
  action: OrderAction,
  order: ActedOrder,
  parts: readonly { metode: string; jumlah: number }[],
): string | null {
  return refundMoneyInstruction(action, {
    payment_method: order.payment_method ?? null,
    handedOver: uangDiserahkan(action, order),
    deposit: depositApplied(order),
    balancePart: bagianSaldoNota(order),
    parts,
    paidInApp: order.paid_in_app,
  });
}

import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { WithAmounts } from '@/components/ui/WithAmounts';
import { Notice } from '@/components/ui/Notice';
import { Stepper } from '@/components/ui/Stepper';
import { TextArea, TextField } from '@/components/ui/TextField';
import { formatRupiah } from '@/lib/money/money';
import { formatQty, formatQtyTimesSign, formatQtyUnit } from '@/lib/money/quantity';
import { refundHandoverText } from '@/lib/money/refund-instruction';
import type { HistoryOrder } from '@/services/order/lists/order-history';
import type { PartialRefundPreview } from '@/services/order/undo/refund-items';
import { usePartialReturn, type ConfirmedReturn } from './use-partial-return';

type ReturnForm = ReturnType<typeof usePartialReturn>;

/** Takes some goods of a paid order back; the rest of it stays sold. */
export function PartialReturnDialog({
  order,
  hideMoney = false,
  onClose,
  onConfirm,
}: {
  order: Pick<HistoryOrder, 'id' | 'local_order_number' | 'payment_method' | 'paid_in_app'>;
  /** The user may not see amounts before somebody has approved. */
  hideMoney?: boolean;
  onClose: () => void;
  onConfirm: (confirmed: ConfirmedReturn) => Promise<void>;
}) {
  const form = usePartialReturn(order, hideMoney, async (confirmed) => {
    await onConfirm(confirmed);
    onClose();
  });
  const showsMoney = !hideMoney || form.approver !== null;

  if (form.stage !== 'form') return <Confirmation {...{ form, order, showsMoney }} />;
  return (
    <BottomSheet
      isForm
      title="Retur Sebagian Barang"
      subtitle={`Nota #${order.local_order_number}`}
      onClose={onClose}
      footer={<Summary form={form} showsMoney={showsMoney} onClose={onClose} />}
    >
      <Choice form={form} />
      {form.pinPad}
    </BottomSheet>
  );
}

/** Always in sight, with what keeps the return from going on. */
function Summary({
  form,
  showsMoney,
  onClose,
}: {
  form: ReturnForm;
  showsMoney: boolean;
  onClose: () => void;
}) {
  return (
    <div className="flex flex-col gap-3">
      {form.warning && <Notice tone="bahaya">{form.warning}</Notice>}
      {form.canRefund && form.missing && (
        <p className="text-label text-tinta-2 tegak:text-right pendek:hidden">{form.missing}</p>
      )}
      <div className="flex items-center gap-3 pendek:*:min-h-12">
        <Button onClick={onClose}>Tutup</Button>
        {form.chosen.length > 0 && showsMoney && (
          <p className="text-label text-tinta-2 tegak:flex-1 tegak:text-right">
            Uang retur
            <span className={`block text-tinta ${form.amount === null ? 'invisible' : ''}`}>
              <Amount value={form.amount ?? 0} size="judul" />
            </span>
          </p>
        )}
        <Button
          kind="aksi"
          className="ml-auto max-tegak:flex-1 max-tegak:px-2 tegak:min-w-60"
          disabled={!form.canRefund || !form.isReady}
          onClick={() => void form.next()}
        >
          Lanjut
        </Button>
      </div>
    </div>
  );
}

function Choice({ form }: { form: ReturnForm }) {
  return (
    <div className="flex flex-col gap-4">
      <p className="text-label text-tinta-2">
        Pilih barang yang dikembalikan pembeli. Uangnya dihitung menurut nilai barang itu di nota ini termasuk
        bagian diskon, service dan pajaknya. Notanya tetap lunas untuk barang yang tidak diretur.
        {form.needsPin && ' Perlu PIN owner atau manajer.'}
      </p>
      {form.blockedReason && <Notice tone="awas">{form.blockedReason}</Notice>}
      <QueryView query={form.read} rows={3}>
        {({ items }) => (
          <>
            <ul>
              {items.map((item) => (
                <li
                  key={item.order_item_id}
                  className="flex min-h-16 items-center gap-3 py-2 not-first:border-t not-first:border-garis"
                >
                  <div className="min-w-0 flex-1">
                    <p className="font-tegas">{item.name}</p>
                    <p className="text-label text-tinta-2">
                      Dibeli {formatQtyUnit(item.quantity, item.satuan)}
                      {item.returned > 0 && `, sudah diretur ${formatQtyUnit(item.returned, item.satuan)}`}
                    </p>
                  </div>
                  {item.remaining <= 0 ? (
                    <span className="text-label text-tinta-2">Habis diretur</span>
                  ) : (
                    form.canRefund && <QuantityChoice form={form} item={item} />
                  )}
                </li>
              ))}
            </ul>
            {/* Alone in the sheet, it would take the focus and bring the keyboard. */}
            <TextArea
              label="Alasan retur"
              rows={2}
              maxLength={200}
              value={form.reason}
              onChange={form.typeReason}
            />
          </>
        )}
      </QueryView>
    </div>
  );
}

function QuantityChoice({ form, item }: { form: ReturnForm; item: PartialRefundPreview['items'][number] }) {
  const { order_item_id: id, name, satuan: unit, remaining } = item;
  if (!unit) {
    const quantity = form.quantityOf(id);
    return (
      <Stepper
        canType
        label={name}
        min={0}
        max={remaining}
        value={quantity}
        onChange={(next) => form.setQuantity(id, next)}
      />
    );
  }
  return (
    <TextField
      className="w-32"
      label={`Jumlah retur ${name} dalam ${unit}`}
      hideLabel
      inputMode="decimal"
      example={formatQty(remaining)}
      after={<span className="text-label text-tinta-2">{unit}</span>}
      value={form.textOf(id)}
      onChange={(text) => form.typeQuantity(id, text)}
    />
  );
}

function Confirmation({
  form,
  order,
  showsMoney,
}: {
  form: ReturnForm;
  order: Pick<HistoryOrder, 'local_order_number' | 'payment_method' | 'paid_in_app'>;
  showsMoney: boolean;
}) {
  const amount = form.amount ?? 0;
  const value = showsMoney ? ` senilai ${formatRupiah(amount)}` : '';
  const isSaving = form.stage === 'saving';
  return (
    <ModalDialog
      title={
        <>
          Retur {form.countText} dari nota{' '}
          <span className="whitespace-nowrap">#{order.local_order_number}</span>
          {value}?
        </>
      }
      message="Langkah ini tidak bisa diurungkan."
      closeLabel="Kembali"
      busy={isSaving}
      onClose={form.back}
      footer={
        <Button
          kind="hapus"
          disabled={form.amount === null}
          busy={isSaving && 'Menyimpan...'}
          onClick={() => void form.confirm()}
        >
          Ya, Retur
        </Button>
      }
    >
      {showsMoney && (
        <Notice tone="awas">
          <WithAmounts size="text-layar">
            {refundHandoverText(order.payment_method, amount, form.cash, order.paid_in_app)}
          </WithAmounts>
        </Notice>
      )}
      <ReturnedGoods form={form} />
      {form.approver && (
        <p className="text-label text-tinta-2">
          {form.approvesAlone
            ? 'Anda menyetujuinya sendiri sebagai owner atau manajer yang berhak.'
            : 'Disetujui dengan PIN owner atau manajer.'}
        </p>
      )}
      {form.warning && <Notice tone="bahaya">{form.warning}</Notice>}
    </ModalDialog>
  );
}

function ReturnedGoods({ form }: { form: ReturnForm }) {
  return (
    <div className="text-label">
      <ul>
        {form.chosen.map(({ order_item_id, quantity, satuan, name }) => (
          <li key={order_item_id}>
            {formatQtyTimesSign(quantity, satuan)} {name}
          </li>
        ))}
      </ul>
      <p className="mt-2 text-tinta-2">Alasan: {form.reason.trim()}</p>
    </div>
  );
}

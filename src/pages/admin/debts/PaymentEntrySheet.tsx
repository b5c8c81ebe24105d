import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { FormSheet } from '@/components/ui/FormSheet';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { TextField } from '@/components/ui/TextField';
import { wayOn } from '@/components/ui/WayOn';
import { useSave } from '@/components/use-save';
import {
  DEBT_PAYMENT_METHOD_LABELS,
  DEBT_PAYMENT_METHODS,
  type DebtPaymentMethod,
} from '@/lib/money/debt-payment';
import { formatRupiah } from '@/lib/money/money';
import { useOthersDrawer } from '@/pages/admin/use-others-drawer';
import { ReceivablePaymentHistory } from './ReceivablePaymentHistory';
import type { PaymentTarget } from './ReceivablesPayablesPage';

export interface DebtPayment {
  amount: number;
  method: DebtPaymentMethod;
  notes: string | null;
}

const METHODS = DEBT_PAYMENT_METHODS.map((id) => ({ id, label: DEBT_PAYMENT_METHOD_LABELS[id] }));

export function PaymentEntrySheet({
  target,
  hasShift,
  onPay,
  onClose,
}: {
  target: PaymentTarget;
  hasShift: boolean;
  onPay: (payment: DebtPayment) => Promise<void>;
  onClose: () => void;
}) {
  const othersDrawer = useOthersDrawer(target.kind);
  const outstanding = Math.round(target.outstanding);
  const [digits, setDigits] = useState(String(outstanding));
  const [method, setMethod] = useState<DebtPaymentMethod>('cash');
  const [notes, setNotes] = useState('');
  const amount = Number(digits);
  const tooMuch = amount > outstanding ? `Sisanya hanya ${formatRupiah(outstanding)}.` : null;
  const saving = useSave(() => onPay({ amount, method, notes: notes.trim() || null }), {
    fallback: 'Gagal menyimpan',
  });
  return (
    <FormSheet
      title={target.kind === 'receivable' ? 'Terima Pembayaran' : 'Bayar Hutang'}
      subtitle={target.label}
      saveLabel="Simpan Pembayaran"
      disabled={!(amount > 0) || tooMuch !== null || (method === 'cash' && othersDrawer !== null)}
      saving={{ ...saving, error: saving.error ?? tooMuch }}
      onClose={onClose}
    >
      <p className="flex items-baseline justify-between gap-4">
        Sisa <Amount value={outstanding} size="uang" />
      </p>
      {target.kind === 'receivable' && target.paid > 0 && (
        <section>
          <h3 className="mb-1 text-label text-tinta-2">
            Sudah dibayar {formatRupiah(target.paid)} dari {formatRupiah(target.paid + target.outstanding)}
          </h3>
          <ReceivablePaymentHistory receivableId={target.id} />
        </section>
      )}
      <div className="flex flex-wrap items-end gap-3">
        <div className="min-w-36 flex-1">
          <RupiahInput label="Nominal dibayar" value={digits} onChange={setDigits} />
        </div>
        <Button onClick={() => setDigits(String(outstanding))}>Lunasi semua</Button>
      </div>
      <div>
        <p className="mb-1 text-label text-tinta-2">Metode</p>
        <SegmentedChoice label="Metode" options={METHODS} value={method} onChange={setMethod} />
        {method === 'cash' && (
          <p className="mt-2 text-label font-tegas text-awas">
            {hasShift
              ? 'Uang masuk/keluar laci — kas shift ikut disesuaikan.'
              : (othersDrawer ?? 'Tidak ada shift terbuka, jadi kas laci tidak ikut disesuaikan.')}
          </p>
        )}
        {method === 'cash' && othersDrawer && wayOn(othersDrawer, 'mt-2')}
      </div>
      <TextField label="Catatan (opsional)" value={notes} onChange={setNotes} />
    </FormSheet>
  );
}

import { checkoutMethodLabel } from '@/lib/money/payment-methods';
import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { noteNextScreen } from '@/components/ui/stray-clicks';
import { WithAmounts } from '@/components/ui/WithAmounts';
import { formatRupiah } from '@/lib/money/money';
import { splitEvenly, splitRemaining, type SplitPartKind } from '@/lib/money/split-payment';
import { newId } from '@/lib/uuid';
import { quickCashAmounts } from '@/lib/order/kasir';
import { AmountAtFoot } from './AmountAtFoot';
import { QuickAmounts } from './CashEntry';
import { PaymentConfirmSheet } from './PaymentConfirmSheet';
import { useMoneyToGiveBack } from './use-money-to-give-back';
import { tooMuchInParts } from './refused-after-payment';
import type { PartWithProof } from '@/services/payment/process-payment';
import { useKeptStep } from '@/stores/payment-steps';

/** One bill paid in parts: each with its own way to pay, until nothing is left. */
export function MixedPaymentSheet({
  bill,
  methods,
  people,
  byPhone = 0,
  isAside,
  isSaving,
  error,
  onNextPart,
  onTakenBack,
  onCancel,
  onPaid,
}: {
  bill: number;
  methods: readonly SplitPartKind[];
  /** Of an equal split, whose amounts are fixed. */
  people: number | null;
  /** What guests have paid from their phones: the part that comes by QRIS. Everything else is for the rest. */
  byPhone?: number;
  /** Another question is asked first; the parts that were taken wait for its answer. */
  isAside: boolean;
  isSaving: boolean;
  error: string;
  /** One guest has paid, and the next one is about to. */
  onNextPart: () => void;
  /** What was said of the parts holds for them no more. */
  onTakenBack: () => void;
  onCancel: () => void;
  onPaid: (parts: readonly PartWithProof[]) => void;
}) {
  const [parts, setParts] = useKeptStep<readonly PartWithProof[]>('parts', []);
  const [typed, setTyped] = useKeptStep<string | null>('amount of the next part', null);
  /** What the guest gives of a part in cash: until it is typed, what is due by now. */
  const [cashStep, setCashStep] = useState<{ typed: string | null } | null>(null);
  const [proving, setProving] = useKeptStep<Exclude<SplitPartKind, 'cash'> | null>(
    'way of the next part',
    null,
  );
  const [warning, setWarning] = useState('');
  /** Of a bill that has become less, one way may have come to pay all. */
  const [isEnteredAnew, setEnteredAnew] = useState(false);
  const hasTaken = parts.length > 0;
  /** Of an equal split, as it was agreed with the first guest. */
  const [shares, setShares] = useKeptStep<readonly number[]>('equal shares', []);
  const left = splitRemaining(bill, parts);
  const isByCash = left > 0 && cashStep !== null;
  const takenHere = parts.reduce((sum, part) => sum + (part.hasCome ? 0 : part.jumlah), 0);
  const { close, question } = useMoneyToGiveBack(takenHere, isSaving, Math.max(0, -left));
  const isFromPhone =
    typed === null && byPhone > 0 && byPhone <= left && parts.every(({ metode }) => metode !== 'qris');
  const proposed = isFromPhone ? byPhone : left;
  const amountBy = (method: SplitPartKind | null) => {
    // What has come to the bill since then is one part more.
    if (people) return Math.min((hasTaken ? shares : splitEvenly(bill, people))[parts.length] ?? left, left);
    if (typed !== null) return Number(typed) || 0;
    return isFromPhone && method && method !== 'qris' ? left - byPhone || left : proposed;
  };
  // The bill may have become less since this part was chosen.
  const amount = Math.max(0, Math.min(amountBy(isByCash ? 'cash' : proving), left));
  const received = isByCash ? (cashStep.typed ?? String(amount)) : null;
  const setReceived = (typed: string) => setCashStep({ typed });

  const add = (metode: SplitPartKind, diterima: number, foto: Blob | null, hasCome = false) => {
    const part: PartWithProof = {
      id: newId(),
      urutan: parts.length + 1,
      metode,
      payment_method_id: null,
      jumlah: amount,
      diterima,
      kembalian: metode === 'cash' ? diterima - amount : 0,
      bagian_ke: people ? parts.length + 1 : null,
      bagian_dari: people,
      bukti: null,
      foto,
      hasCome,
    };
    const next = [...parts, part];
    // What takes it back comes up where the finger is.
    noteNextScreen();
    if (people && !hasTaken) setShares(splitEvenly(bill, people));
    setParts(next);
    setTyped(null);
    setCashStep(null);
    setProving(null);
    setWarning('');
    if (splitRemaining(bill, next) === 0) onPaid(next);
  };
  const choose = (method: SplitPartKind) => {
    const amount = amountBy(method);
    if (amount <= 0) return setWarning('Isi jumlah bagian ini dulu.');
    if (amount > left) return setWarning(`Jumlah bagian melebihi sisa ${formatRupiah(left)}.`);
    if (!people && parts.length === 0 && !isEnteredAnew && amount >= bill) {
      return setWarning(
        'Bagian pertama tidak bisa seluruh tagihan. Isi jumlah yang dibayar dengan cara ini, sisanya dibayar dengan cara lain.',
      );
    }
    setWarning('');
    if (hasTaken) onNextPart();
    if (method === 'cash') setCashStep({ typed: null });
    else setProving(method);
  };

  if (proving) {
    return (
      <>
        <PaymentConfirmSheet
          isAside={isAside}
          method={proving}
          amount={amount}
          bill={bill}
          isFromPhone={isFromPhone && proving === 'qris'}
          isSaving={false}
          onCancel={() => setProving(null)}
          onConfirm={(foto, hasCome) => (amount > 0 ? add(proving, 0, foto, hasCome) : setProving(null))}
        />
        {question}
      </>
    );
  }
  if (question || isAside) return question;
  const cash = Number(received) || 0;
  return (
    <BottomSheet
      data-uji="bayar-campuran"
      title={people ? `Bagi rata ${people} orang` : 'Bayar campuran'}
      closeLabel="Batal"
      busy={isSaving}
      onBack={received === null ? undefined : () => setCashStep(null)}
      onClose={() => close(onCancel)}
      footer={
        received !== null && (
          <div className="grid gap-2 tegak:grid-cols-2">
            <AmountAtFoot
              method="cash"
              cash={{ enough: cash >= amount, change: cash - amount }}
              due={amount}
            />
            <Button kind="aksi" disabled={cash < amount} onClick={() => add('cash', cash, null)}>
              {cash < amount
                ? 'Uang diterima belum cukup'
                : amount === left
                  ? 'Terima tunai dan lunas'
                  : 'Terima tunai'}
            </Button>
          </div>
        )
      }
    >
      <div className="flex flex-col gap-3">
        {/* Above a keyboard, one line says what the list does. */}
        <p className="hidden ceper:block">
          <b className="font-tebal">Sisa {formatRupiah(left)}</b> dari {formatRupiah(bill)}
        </p>
        <ul className="flex flex-col gap-1 ceper:hidden">
          <Line label="Tagihan" value={bill} />
          {parts.map((part) => (
            <Line
              key={part.id}
              label={`${people ? `Bagian ${part.urutan} · ` : `${part.urutan}. `}${checkoutMethodLabel(part.metode)}${part.kembalian > 0 ? ` (kembali ${formatRupiah(part.kembalian)})` : ''}`}
              value={part.jumlah}
            />
          ))}
          {parts.length > 0 && <Line label="Sudah dibayar" value={bill - left} />}
          <Line label="Sisa" value={left} strong />
        </ul>
        {left > 0 && !isSaving && (
          <h3 className="flex justify-between gap-3 font-tebal">
            <span>
              Bagian {parts.length + 1}
              {people && ` dari ${Math.max(people, parts.length + 1)}`}
              {received !== null && ` · ${checkoutMethodLabel('cash')}`}
              {received === null && isFromPhone && ' · dari HP tamu'}
            </span>
            {(people || received !== null) && <Amount value={amount} size="judul" />}
          </h3>
        )}
        {left > 0 && !isSaving && received === null && (
          <>
            {!people && (
              <RupiahInput
                label="Berapa yang dibayar dengan cara ini?"
                large
                // The whole bill is never the first part, so it waits to be typed over.
                autoFocus={parts.length === 0 && !isFromPhone}
                value={typed ?? proposed}
                onFocus={(event) => event.currentTarget.select()}
                onChange={setTyped}
              />
            )}
            <div className={`grid gap-2 ${methods.length % 3 === 0 ? 'grid-cols-3' : 'grid-cols-2'}`}>
              {methods.map((method) => (
                <Button
                  key={method}
                  kind={method === 'qris' && isFromPhone ? 'lanjut' : 'garis'}
                  className="px-2!"
                  onClick={() => choose(method)}
                >
                  {checkoutMethodLabel(method)}
                </Button>
              ))}
            </div>
          </>
        )}
        {received !== null && (
          <>
            <RupiahInput
              label="Uang diterima"
              large
              autoFocus
              value={received}
              onFocus={(event) => event.currentTarget.select()}
              onChange={setReceived}
            />
            <QuickAmounts amounts={[amount, ...quickCashAmounts(amount)]} onChoose={setReceived} />
          </>
        )}
        {warning && <Notice tone="awas">{warning}</Notice>}
        {error && !isSaving && (
          <Notice tone="bahaya">
            <WithAmounts>{error}</WithAmounts>
          </Notice>
        )}
        {left < 0 && !error && !isSaving && (
          <Notice tone="bahaya">
            <WithAmounts>{tooMuchInParts(-left)}</WithAmounts>
          </Notice>
        )}
        {isSaving && <p className="text-tinta-2">Menyimpan pembayaran…</p>}
        {left === 0 && !isSaving && (
          <Button kind="aksi" size="utama" onClick={() => onPaid(parts)}>
            Lunas
          </Button>
        )}
        {parts.length > 0 && !isSaving && received === null && (
          <Button
            kind="polos"
            onClick={() => {
              setParts(parts.slice(0, -1));
              setCashStep(null);
              setWarning('');
              setEnteredAnew(left < 0);
              onTakenBack();
            }}
          >
            Hapus bagian terakhir
          </Button>
        )}
      </div>
    </BottomSheet>
  );
}

function Line({ label, value, strong }: { label: string; value: number; strong?: boolean }) {
  return (
    <li className={`flex justify-between gap-3 ${strong ? 'font-tebal' : ''}`}>
      {label}
      <Amount value={value} />
    </li>
  );
}

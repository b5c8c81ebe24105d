/*
 * Turns the cart into an order for later with an optional deposit. The form starts from the cart's
 * customer and notes, a query prices the cart's content, and the same content goes into
 * createDpPreOrder together with the form. Saving stays disabled until there are totals, no
 * blocking message, a deposit within the total and a valid form. Sums and Rest show the same
 * totals, one for wide screens and one for narrow ones.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { DateField } from '@/components/ui/DateField';
import { FormSheet } from '@/components/ui/FormSheet';
import { Notice } from '@/components/ui/Notice';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { TextArea, TextField } from '@/components/ui/TextField';
import { TimeField } from '@/components/ui/TimeField';
import { useBusinessDate } from '@/components/use-business-date';
import { useSave } from '@/components/use-save';
import { firstPickup, validateDpPreOrderForm } from '@/lib/floor/pre-order';
import { DP_PAYMENT_METHODS } from '@/lib/floor/reservation';
import { messageOf } from '@/lib/message-of';
import type { DebtPaymentMethod } from '@/lib/money/debt-payment';
import type { OrderTotals } from '@/lib/money/order-totals';
import { priceTimesQty } from '@/lib/money/quantity';
import { cartPreOrderQuery, withoutPromotions } from '@/services/floor/pre-orders';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import { DepositBar } from './DepositBar';
import { OrderedRow } from './OrderedRow';
import { PassedHour } from './PassedHour';

const NO_DISCOUNTS = 'Pesanan ber-DP tidak bisa membawa diskon. Hapus dulu diskon notanya.';

/** Keeps what is in the cart as an order for another day, paid in part now. The cart itself stays as it is. */
export function DpPreOrderSheet({
  onCancel,
  onSaved,
}: {
  onCancel: () => void;
  /**
   * Gets the trimmed name and the deposit along with the id, so the caller can word its message
   * and decide about a receipt.
   */
  onSaved: (order: { id: string; nama: string; dp: number }) => void;
}) {
  const today = useBusinessDate();
  const cart = useCartStore();
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  // Read from the cart once, when the sheet opens; what is typed here doesn't go back to the cart.
  // Pickup day and hour are proposed by firstPickup for that moment. Cash is preset, though the
  // choice stays disabled while the deposit is 0.
  const [form, setForm] = useState(() => ({
    customerName: cart.customerName,
    customerPhone: cart.customerPhone,
    ...firstPickup(Date.now()),
    notes: cart.notes,
    dp: 0,
    metodeDp: 'cash' as DebtPaymentMethod,
  }));
  // Builds on the state before it and not on the last render's form, so two changes in quick
  // succession both survive.
  const change = (part: Partial<typeof form>) => setForm((before) => ({ ...before, ...part }));
  // A discount blocks the order only if its amount is above 0 and it doesn't come from a
  // promotion: 5000 with source 'promo' gives false, 5000 from any other source gives true.
  const hasDiscount = (cart.orderDiscount?.amount ?? 0) > 0 && cart.orderDiscount?.source !== 'promo';
  const ordered = withoutPromotions(cart.items);
  // A promotion shows in three ways: on the whole bill, in a line that withoutPromotions replaced,
  // or in a line it left out. `includes` compares by identity, so this needs withoutPromotions to
  // return untouched lines as the same objects; if it copied each line, the promotion note would
  // appear for every filled cart.
  const hasPromotion =
    cart.orderDiscount?.source === 'promo' ||
    ordered.some((line) => !cart.items.includes(line)) ||
    ordered.length < cart.items.length;
  // Used for pricing and for saving alike, so both start from the same lines, outlet and price
  // level. These are the cart's own items; the stripped lines in `ordered` are only for display.
  const content = { outletId, items: cart.items, priceLevelId: cart.priceLevelId };
  const { data, error } = useQuery({ ...cartPreOrderQuery(content), enabled: !hasDiscount });
  // A disabled query can still return data from the cache, so the totals are dropped explicitly
  // while a discount blocks the order.
  const totals = hasDiscount ? undefined : data?.totals;
  // The discount is named before any error of the query, since it is what the cashier can remove.
  const block = hasDiscount ? NO_DISCOUNTS : error && messageOf(error);
  // Paying all of it is allowed: of a total of 50000, a deposit of 50000 passes and 50001 is too
  // much. While the total is unknown this is false, and the missing totals keep saving disabled.
  const isTooMuch = totals !== undefined && form.dp > totals.total;
  // Judged anew on each render. The message appears as the sheet's note, unless a blocking message
  // already stands at the top.
  const problem = validateDpPreOrderForm(form, today);
  const saving = useSave(
    async () => {
      const { createDpPreOrder } = await import('@/services/floor/pre-orders');
      const nama = form.customerName.trim();
      // The link to the cart's customer holds only while the name is the same apart from outer
      // spaces. Another name means another person, so the order is saved without a customer id; a
      // changed phone number alone keeps the link.
      const customerId = nama === cart.customerName.trim() ? cart.customerId : null;
      const id = await createDpPreOrder({ ...content, ...form, userId, customerId });
      return { id, nama, dp: form.dp };
    },
    { onDone: onSaved },
  );
  // A deposit of 0 is shown as an empty field through `form.dp || ''`, and clearing the field
  // gives 0 again, since Number('') is 0.
  return (
    <FormSheet
      title="Pesanan ber-DP"
      subtitle="Isi keranjang dicatat sebagai pesanan untuk diambil nanti. Harganya dikunci sekarang dan stok baru berkurang saat pesanan dilunasi."
      saveLabel="Simpan Pesanan"
      closeLabel="Kembali"
      disabled={!totals || Boolean(block) || isTooMuch || Boolean(problem)}
      note={!block && problem}
      result={totals && <Rest total={totals.total} dp={form.dp} />}
      saving={saving}
      onClose={onCancel}
    >
      {block && <Notice tone="bahaya">{block}</Notice>}
      <div className="grid items-start gap-4 tegak:grid-cols-[5fr_6fr]">
        <section className="rounded-kartu bg-baki px-4 py-3">
          <ul>
            {ordered.map(({ line_id, quantity, satuan, name, unit_price }) => (
              <OrderedRow
                key={line_id}
                {...{ quantity, satuan, name }}
                amount={priceTimesQty(unit_price, quantity)}
              />
            ))}
          </ul>
          {hasPromotion && (
            <p className="pt-2 text-label text-awas">
              Promo otomatis hari ini tidak berlaku untuk pesanan yang diambil nanti.
            </p>
          )}
          {totals && <Sums totals={totals} dp={form.dp} />}
        </section>
        <div className="grid grid-cols-[6fr_5fr] gap-3">
          <TextField
            label="Nama pelanggan *"
            placeholder="Nama pelanggan"
            value={form.customerName}
            onChange={(customerName) => change({ customerName })}
          />
          <TextField
            label="No. HP"
            inputMode="tel"
            example="0812…"
            value={form.customerPhone}
            onChange={(customerPhone) => change({ customerPhone })}
          />
          <DateField
            label="Tanggal ambil *"
            min={today}
            required
            value={form.tanggalAmbil}
            onChange={(tanggalAmbil) => change({ tanggalAmbil })}
          />
          <TimeField
            label="Jam ambil *"
            value={form.jamAmbil}
            onChange={(jamAmbil) => change({ jamAmbil })}
          />
          <div className="col-span-2 empty:hidden">
            <PassedHour
              date={form.tanggalAmbil}
              clock={form.jamAmbil}
              onTomorrow={(tanggalAmbil) => change({ tanggalAmbil })}
            />
          </div>
          <div className="col-span-2">
            <RupiahInput
              label="DP diterima"
              error={isTooMuch ? 'DP tidak boleh melebihi total pesanan.' : undefined}
              value={form.dp || ''}
              onChange={(digits) => change({ dp: Number(digits) })}
            />
          </div>
          <div className="col-span-2">
            <p aria-hidden className="mb-1 text-label text-tinta-2">
              Cara bayar DP
            </p>
            <SegmentedChoice
              label="Cara bayar DP"
              disabled={form.dp === 0}
              value={form.metodeDp}
              onChange={(metodeDp) => change({ metodeDp })}
              options={DP_PAYMENT_METHODS.map(({ value: id, label }) => ({ id, label }))}
            />
            {form.dp > 0 && form.metodeDp === 'cash' && (
              <p className="pt-1 text-kecil text-tinta-2">DP tunai masuk laci shift yang sedang terbuka.</p>
            )}
          </div>
        </div>
      </div>
      <TextArea
        label="Catatan"
        example="alamat antar, minta kuitansi"
        rows={2}
        value={form.notes}
        onChange={(notes) => change({ notes })}
      />
    </FormSheet>
  );
}

/**
 * Stands under the ordered dishes. On narrow screens its bar and remainder are hidden, because
 * Rest shows them there.
 */
function Sums({ totals, dp }: { totals: OrderTotals; dp: number }) {
  // Rows of exactly 0 are left out below. The test is for not zero instead of above zero, so a
  // negative rounding still gets its row.
  const rows = [
    ['Service', totals.serviceChargeAmount],
    ['Pajak', totals.taxAmount],
    ['Pembulatan', totals.roundingAmount],
  ] as const;
  // The remainder is held at 0 or above: with a total of 50000 and 60000 typed, it reads 0 and not
  // -10000 while the input shows its error.
  return (
    <div className="flex flex-col gap-1 pt-2 text-label">
      {rows.map(
        ([label, value]) =>
          value !== 0 && (
            <p key={label} className="flex justify-between text-tinta-2">
              {label} <Amount value={value} size="baris" />
            </p>
          ),
      )}
      <p className="flex justify-between border-t border-dashed border-garis-kuat pt-2 font-tebal">
        Total <Amount value={totals.total} size="baris" />
      </p>
      <p className="flex justify-between text-tinta-2">
        DP <Amount value={-dp} size="baris" />
      </p>
      <div className="max-tegak:hidden">
        <DepositBar paid={dp} total={totals.total} />
      </div>
      <p className="flex flex-wrap items-baseline justify-between pt-1 text-isi font-tebal max-tegak:hidden">
        Sisa saat diambil <Amount value={Math.max(0, totals.total - dp)} size="uang" />
      </p>
    </div>
  );
}

/** On a phone, the sums have gone up when the deposit is typed. */
function Rest({ total, dp }: { total: number; dp: number }) {
  // Hidden on wide screens, where Sums carries the same figures. With a total of 50000 and a
  // deposit of 20000, the bar stands at 40% and 30000 is left.
  return (
    <div className="flex flex-col gap-1 tegak:hidden">
      <DepositBar paid={dp} total={total} />
      <p className="flex flex-wrap items-baseline justify-between font-tebal">
        <span>
          Sisa saat diambil{' '}
          <span className="text-kecil font-normal text-tinta-2">
            dari <Amount value={total} size="baris" />
          </span>
        </span>
        <Amount value={Math.max(0, total - dp)} size="judul" />
      </p>
    </div>
  );
}

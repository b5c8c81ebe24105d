import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { FormSheet } from '@/components/ui/FormSheet';
import { TextField } from '@/components/ui/TextField';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import { messageOf } from '@/lib/message-of';
import { formatRupiah } from '@/lib/money/money';
import { checkVoucherCode } from '@/services/customers/promo.service';
import type { Promotion, Voucher } from '@/services/customers/promo-period';
import { voucherDiscount } from '@/services/customers/voucher-code';

/** Turns a guest's code into a discount on the whole order. */
export function VoucherSheet({
  base,
  onClose,
  onApply,
}: {
  /** What the discount is taken from. */
  base: number;
  onClose: () => void;
  onApply: (discount: AppliedDiscount) => void;
}) {
  const [code, setCode] = useState('');
  const check = useMutation({ mutationFn: checkVoucherCode });
  const answer = check.data;
  const found = answer?.valid ? answer : null;
  const refusal = check.error ? messageOf(check.error) : answer?.valid === false ? answer.errorMessage : null;
  const discount = found && voucherDiscount(found.promotion, found.voucher.id, base);
  return (
    <FormSheet
      isChoice
      size="small"
      title="Voucher"
      subtitle="Masukkan kode voucher. Berlaku untuk total order."
      saveLabel="Gunakan"
      closeLabel="Tutup"
      disabled={!discount}
      saving={{ save: () => discount && onApply(discount), busy: false, error: null }}
      onClose={onClose}
    >
      <form
        className="flex items-start gap-2"
        onSubmit={(event) => {
          event.preventDefault();
          if (code.trim() && !check.isPending) check.mutate(code);
        }}
      >
        <TextField
          label="Kode voucher"
          hideLabel
          tall
          autoFocus
          autoComplete="off"
          autoCapitalize="characters"
          spellCheck={false}
          className="flex-1"
          placeholder="MISAL: HEMAT50"
          value={code}
          error={refusal}
          onChange={(text) => {
            setCode(text.toUpperCase());
            // An answer for the code before must not count for this one.
            check.reset();
          }}
        />
        <Button type="submit" disabled={!code.trim()} busy={check.isPending && '...'}>
          Validasi
        </Button>
      </form>
      {found && discount && <Worth {...found} amount={discount.amount} />}
    </FormSheet>
  );
}

function Worth({ voucher, promotion, amount }: { voucher: Voucher; promotion: Promotion; amount: number }) {
  const { name, value_type, value } = promotion;
  const worth = value_type === 'percent' ? `${value}% dari total` : `Potong ${formatRupiah(value)}`;
  const left = Math.max(0, voucher.max_uses - voucher.used_count);
  return (
    <div role="status" className="rounded-tombol bg-baik-muda px-4 py-3 text-baik">
      <p className="font-tebal">{name}</p>
      <p className="text-label">
        {worth} · sisa pakai: {left}
      </p>
      <p className="mt-1 flex items-baseline justify-between text-label">
        Estimasi diskon: <Amount value={amount} className="font-tebal" />
      </p>
    </div>
  );
}

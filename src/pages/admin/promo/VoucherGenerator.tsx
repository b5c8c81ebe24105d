/*
 * Asks for the terms of new voucher codes, has them made, and then shows them in place of the
 * form. The fields are kept as the text they hold and become numbers only on saving. What the save
 * returned decides which sheet is drawn, so no separate step is stored. Both sheets close through
 * the caller's onClose.
 */
import { useState } from 'react';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { DateField } from '@/components/ui/DateField';
import { FormSheet } from '@/components/ui/FormSheet';
import { NumberField } from '@/components/ui/NumberField';
import { SelectField } from '@/components/ui/SelectField';
import { useSave } from '@/components/use-save';
import { generateVouchers } from '@/services/customers/promo.service';

/** New codes of one promotion, to be printed or handed out. */
export function VoucherGenerator({
  promotions,
  onClose,
}: {
  promotions: readonly { id: string; name: string }[];
  onClose: () => void;
}) {
  // The first promotion is chosen beforehand. This is read once, on mounting, so a list that
  // changes later does not move the choice; with an empty list it is an empty string.
  const [promotionId, setPromotion] = useState(promotions[0]?.id ?? '');
  const [count, setCount] = useState('1');
  const [uses, setUses] = useState('1');
  // An empty string stands for no day chosen, and is passed on to generateVouchers as it is.
  const [from, setFrom] = useState('');
  const [to, setTo] = useState('');
  // The function reads the fields of the render it was made in, so what is sent is what the form
  // shows.
  const making = useSave(() =>
    generateVouchers({ promotionId, count: Number(count), maxUses: Number(uses), from, to }),
  );
  const codes = making.result;
  // As soon as there is a result this branch returns first, and the form below is not drawn again
  // while the result stands. An empty array would also count as a result.
  if (codes) {
    return (
      // A second tap on "Generate" must not close the list: its button stands where "Batal" was, and nothing else does.
      <BottomSheet
        isForm
        title="Generate Voucher"
        onClose={onClose}
        footer={
          <Button className="px-3!" onClick={onClose}>
            Selesai
          </Button>
        }
      >
        <p className="mb-3 font-tebal text-baik">✅ Berhasil generate {codes.length} voucher:</p>
        <ul className="grid grid-cols-2 gap-2 tegak:grid-cols-3">
          {codes.map((code) => (
            <li key={code} className="rounded-tombol bg-baki p-3 text-center font-tebal select-text">
              {code}
            </li>
          ))}
        </ul>
      </BottomSheet>
    );
  }
  return (
    <FormSheet
      title="Generate Voucher"
      saveLabel="Generate"
      busyLabel="Generate..."
      saving={making}
      onClose={onClose}
    >
      <SelectField
        label="Promo"
        value={promotionId}
        onChange={setPromotion}
        options={promotions.map(({ id, name }) => ({ value: id, label: name }))}
      />
      <div className="grid grid-cols-2 gap-4">
        <NumberField whole label="Jumlah kode" value={count} onChange={setCount} />
        <NumberField whole label="Maks pakai / kode" value={uses} onChange={setUses} />
        <DateField label="Berlaku dari" value={from} onChange={setFrom} />
        <DateField label="Sampai" value={to} onChange={setTo} />
      </div>
    </FormSheet>
  );
}

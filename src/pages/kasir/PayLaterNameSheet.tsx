import { useState } from 'react';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { TextField } from '@/components/ui/TextField';
import { isPhoneEmptyOrValid } from '@/lib/phone-field';
import { useCartStore } from '@/stores/cart.store';

/** A bill without a table needs a name to be found by. */
export function PayLaterNameSheet({
  onCancel,
  onSave,
}: {
  onCancel: () => void;
  onSave: (name: string, phone: string) => void;
}) {
  const { customerName, customerPhone } = useCartStore.getState();
  const [name, setName] = useState(customerName);
  const [phone, setPhone] = useState(customerPhone);
  const isPhoneValid = isPhoneEmptyOrValid(phone);
  return (
    <BottomSheet
      judul="Atas nama siapa?"
      anakJudul="Supaya bill-nya mudah dicari di Open Bill"
      kiri={{ label: 'Batal', onTekan: onCancel }}
      onTutup={onCancel}
      kaki={
        <Button
          kind="aksi"
          className="w-full"
          disabled={!name.trim() || !isPhoneValid}
          onClick={() => onSave(name.trim(), phone.trim())}
        >
          Simpan, Bayar Nanti
        </Button>
      }
    >
      <div className="flex flex-col gap-4">
        <TextField label="Nama pembeli" autoFocus autoComplete="off" value={name} onChange={setName} />
        <TextField
          label="Nomor HP (opsional)"
          type="tel"
          maxLength={20}
          autoComplete="off"
          value={phone}
          onChange={setPhone}
          error={isPhoneValid ? null : 'Nomor HP belum benar. Kosongkan bila tidak ada.'}
        />
      </div>
    </BottomSheet>
  );
}

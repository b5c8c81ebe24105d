import { useState } from 'react';
import { FormSheet } from '@/components/ui/FormSheet';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { createSupplier } from '@/services/stock/suppliers';
import { useAuthStore } from '@/stores/auth.store';

/** Just enough of a supplier to go on with the purchase. */
export function QuickSupplierDialog({
  onClose,
  onCreated,
}: {
  onClose: () => void;
  onCreated: (supplierId: string) => void;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [name, setName] = useState('');
  const [phone, setPhone] = useState('');
  const saving = useSave(
    async () => {
      if (!name.trim()) throw new Error('Nama supplier wajib diisi.');
      return createSupplier({ name: name.trim(), phone: phone.trim() || null }, userId);
    },
    { fallback: 'Gagal menyimpan supplier.', onDone: onCreated },
  );
  return (
    <FormSheet size="small" title="Supplier Baru" saveLabel="Tambah" saving={saving} onClose={onClose}>
      <TextField label="Nama supplier" autoFocus autoComplete="off" value={name} onChange={setName} />
      <TextField label="No. HP (opsional)" type="tel" autoComplete="off" value={phone} onChange={setPhone} />
    </FormSheet>
  );
}

import { useState } from 'react';
import { FormSheet } from '@/components/ui/FormSheet';
import { TextArea, TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { createSupplier, updateSupplier, type Supplier } from '@/services/stock/suppliers';
import { useAuthStore } from '@/stores/auth.store';

export function SupplierForm({
  supplier,
  onClose,
}: {
  /** Null for a new one. */
  supplier: Supplier | null;
  onClose: () => void;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [form, setForm] = useState({
    name: supplier?.name ?? '',
    address: supplier?.address ?? '',
    phone: supplier?.phone ?? '',
    email: supplier?.email ?? '',
    notes: supplier?.notes ?? '',
  });
  const field = (name: keyof typeof form) => ({
    value: form[name],
    onChange: (text: string) => setForm((before) => ({ ...before, [name]: text })),
  });
  const saving = useSave(
    async () => {
      const name = form.name.trim();
      if (!name) throw new Error('Nama supplier wajib diisi.');
      const values = {
        name,
        address: form.address.trim() || null,
        phone: form.phone.trim() || null,
        email: form.email.trim() || null,
        notes: form.notes.trim() || null,
      };
      await (supplier ? updateSupplier(supplier.id, values, userId) : createSupplier(values, userId));
    },
    { fallback: 'Gagal menyimpan supplier.', onDone: onClose },
  );
  return (
    <FormSheet
      title={supplier ? 'Edit Supplier' : 'Tambah Supplier'}
      saveLabel={supplier ? 'Simpan' : 'Tambah'}
      saving={saving}
      onClose={onClose}
    >
      <div className="grid gap-4 tegak:grid-cols-2">
        <TextField
          className="tegak:col-span-2"
          label="Nama Supplier"
          autoFocus={!supplier}
          autoComplete="off"
          placeholder="cth: Toko Sumber Rejeki"
          {...field('name')}
        />
        <TextField label="No. HP" type="tel" autoComplete="off" placeholder="08xx" {...field('phone')} />
        <TextField label="Email" type="email" autoComplete="off" {...field('email')} />
        <TextArea label="Alamat" rows={2} {...field('address')} />
        <TextArea label="Catatan" rows={2} {...field('notes')} />
      </div>
    </FormSheet>
  );
}

import { useState } from 'react';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { FormSheet } from '@/components/ui/FormSheet';
import { Notice } from '@/components/ui/Notice';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { changedFields } from '@/lib/changed-fields';
import { formatRupiah } from '@/lib/money/money';
import { CUSTOMER_LIMITS, MIN_CUSTOMER_NAME } from '@/lib/people/customer-rules';
import { saveCustomer, type CustomerListRow } from '@/services/customers/customer.service';
import { useAuthStore } from '@/stores/auth.store';

export function CustomerFormSheet({
  customer,
  outletId,
  onClose,
}: {
  /** Null for a new one. */
  customer: CustomerListRow | null;
  outletId: string;
  onClose: () => void;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [opened] = useState({
    name: customer?.name ?? '',
    phone: customer?.phone ?? '',
    address: customer?.address ?? '',
    notes: customer?.notes ?? '',
    aktif: customer ? customer.is_active === 1 : true,
  });
  const [form, setForm] = useState(opened);
  const change = (changes: Partial<typeof form>) => setForm((before) => ({ ...before, ...changes }));
  const isNameless = form.name.trim().length < MIN_CUSTOMER_NAME;
  const debt = customer?.sisa_piutang ?? 0;
  const saving = useSave(
    () =>
      saveCustomer({
        ...(customer ? changedFields(opened, form) : form),
        id: customer?.id ?? null,
        outletId,
        userId,
      }),
    { fallback: 'Pelanggan gagal disimpan.', onDone: onClose },
  );
  return (
    <FormSheet
      title={customer ? 'Ubah pelanggan' : 'Pelanggan baru'}
      busyLabel="Menyimpan…"
      note={isNameless && `Isi nama pelanggan, paling sedikit ${MIN_CUSTOMER_NAME} huruf.`}
      disabled={isNameless}
      saving={saving}
      onClose={onClose}
    >
      <TextField
        label="Nama pelanggan"
        autoFocus
        autoComplete="off"
        maxLength={CUSTOMER_LIMITS.name}
        value={form.name}
        onChange={(name) => change({ name })}
      />
      <TextField
        label="Nomor HP (opsional)"
        type="tel"
        autoComplete="off"
        maxLength={CUSTOMER_LIMITS.phone}
        value={form.phone}
        onChange={(phone) => change({ phone })}
      />
      <TextField
        label="Alamat (opsional)"
        autoComplete="off"
        maxLength={CUSTOMER_LIMITS.address}
        value={form.address}
        onChange={(address) => change({ address })}
      />
      <TextField
        label="Catatan (opsional)"
        autoComplete="off"
        maxLength={CUSTOMER_LIMITS.notes}
        value={form.notes}
        onChange={(notes) => change({ notes })}
      />
      {customer && (
        <ChoiceRow kind="checkbox" checked={form.aktif} onSelect={() => change({ aktif: !form.aktif })}>
          Pelanggan aktif
        </ChoiceRow>
      )}
      {debt > 0 && !form.aktif && (
        <Notice tone="awas">
          Pelanggan ini masih punya bon {formatRupiah(debt)}. Bonnya tetap bisa dilunasi sesudah
          dinonaktifkan.
        </Notice>
      )}
    </FormSheet>
  );
}

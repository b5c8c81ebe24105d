/*
 * Edits a delivery partner, or creates one when partner is null. What is typed lives in form, but
 * the chosen price level and payment method are checked on each render against the lists from the
 * queries, and both the fields and the save use the checked ids. The save hands on whether the
 * change still waits for the owner, and that decides which toast appears before the form closes.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { FormSheet } from '@/components/ui/FormSheet';
import { NumberField } from '@/components/ui/NumberField';
import { SelectField } from '@/components/ui/SelectField';
import { TextField } from '@/components/ui/TextField';
import { showToast } from '@/components/ui/Toast';
import { useSave } from '@/components/use-save';
import type { Tables } from '@/db/rows';
import { hasChanges } from '@/lib/changed-fields';
import { waitingText, waitsForOwner } from '@/services/central/owner-decides';
import { parseCommissionPct, saveDeliveryPartner } from '@/services/customers/delivery-partner.service';
import { activePaymentMethodsQuery } from '@/services/menu/master-data.service';
import { priceLevelsQuery } from '@/services/menu/price-level.service';

export function DeliveryPartnerForm({
  partner,
  outletId,
  onClose,
}: {
  /**
   * With null the fields start from their defaults and the save carries no id.
   */
  partner: Tables['delivery_partners'] | null;
  outletId: string;
  onClose: () => void;
}) {
  const { data: levels } = useQuery(priceLevelsQuery(outletId));
  const { data: methods } = useQuery(activePaymentMethodsQuery(outletId));
  // Taken once at mount, so it stays the baseline for hasChanges while form moves on. The
  // commission is shown with a comma: 12.5 becomes '12,5', and a new partner starts with '0'.
  const [initial] = useState({
    name: partner?.name ?? '',
    phone: partner?.phone ?? '',
    commission: String(partner?.commission_pct ?? 0).replace('.', ','),
    priceLevelId: partner?.price_level_id ?? '',
    paymentMethodId: partner?.payment_method_id ?? '',
  });
  const [form, setForm] = useState(initial);
  // Merges into the latest state and not into the form of this render, so two changes in quick
  // succession don't undo each other.
  const change = (changes: Partial<typeof form>) => setForm((before) => ({ ...before, ...changes }));
  // Cash and credit methods are not offered, and a stored id of such a method counts as gone. This
  // stays undefined until the methods have loaded; an empty list in its place would make
  // stillThere drop the stored choice.
  const payable = methods?.filter(({ settlement_type: type }) => type !== 'cash' && type !== 'credit');
  const priceLevelId = stillThere(form.priceLevelId, levels);
  const paymentMethodId = stillThere(form.paymentMethodId, payable);
  const saving = useSave(
    async () => {
      // A phone number of only spaces and a choice left at '' are both saved as null.
      await saveDeliveryPartner({
        id: partner?.id,
        outletId,
        name: form.name,
        phone: form.phone.trim() || null,
        commissionPct: parseCommissionPct(form.commission),
        priceLevelId: priceLevelId || null,
        paymentMethodId: paymentMethodId || null,
      });
      // Runs only after the save has resolved, and its result is what onDone receives. When
      // nothing was changed, hasChanges ends it with false and the plain confirmation is shown.
      return hasChanges(initial, form) && waitsForOwner('delivery_partners', partner?.id);
    },
    {
      fallback: 'Gagal menyimpan',
      onDone: (waits) => {
        showToast(waits ? waitingText(form.name.trim()) : 'Mitra tersimpan');
        onClose();
      },
    },
  );
  return (
    <FormSheet
      title={partner ? 'Edit Mitra' : 'Tambah Mitra'}
      disabled={!form.name.trim()}
      saving={saving}
      onClose={onClose}
    >
      <TextField
        label="Nama mitra"
        placeholder="cth: GoFood"
        value={form.name}
        onChange={(name) => change({ name })}
      />
      <TextField
        label="Nomor kontak (opsional)"
        type="tel"
        value={form.phone}
        onChange={(phone) => change({ phone })}
      />
      <NumberField
        label="Komisi (%)"
        unit="%"
        hint="Isi 0 untuk kurir sendiri."
        value={form.commission}
        onChange={(commission) => change({ commission })}
      />
      <SelectField
        label="Level harga mitra ini"
        hint="Untuk aplikasi seperti GoFood yang harganya berbeda. Dipakai sendiri saat mitra ini dipilih di POS, tanpa PIN."
        value={priceLevelId}
        onChange={(id) => change({ priceLevelId: id })}
        options={[
          { value: '', label: 'Tidak diatur, ikut harga biasa' },
          ...(levels ?? []).map(({ id, name }) => ({ value: id, label: name })),
        ]}
      />
      <SelectField
        label="Dibayar lewat"
        hint="Buat dulu metodenya di Data Master, misalnya GoFood berjenis Transfer. Pesanan mitra ini lalu hanya bisa dibayar lewat metode itu. Bukti bayarnya foto layar pesanan di aplikasi atau struk kurir."
        value={paymentMethodId}
        onChange={(id) => change({ paymentMethodId: id })}
        options={[
          { value: '', label: 'Tidak diatur, kasir yang memilih' },
          ...(payable ?? []).map(({ id, name }) => ({ value: id, label: name })),
        ]}
      />
    </FormSheet>
  );
}

/** What was switched off since counts as not set: the form must neither show nor demand it. */
function stillThere(id: string, offered: readonly { id: string }[] | undefined): string {
  // While the list is still loading the id is kept, as nothing is known against it yet. Once it is
  // there, id 'a' against a list with only 'b' gives '', which selects the option for not set and
  // is saved as null.
  return !offered || offered.some((one) => one.id === id) ? id : '';
}

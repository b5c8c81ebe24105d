import { useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { isPhoneEmptyOrValid, rapikanHP } from '@/lib/people/phone-field';
import type { PelangganPusat } from '@/services/customers/pelanggan-pusat';
import { pelangganUntukNota } from '@/services/customers/pelanggan.service';
import { BuyerLookupStatus } from './BuyerLookupStatus';
import { FormSheet } from './ui/FormSheet';
import { TextField } from './ui/TextField';
import { markBuyerReturning, useBuyerLookup } from './use-buyer-lookup';
import { useIsOpen } from './use-is-open';

/** Whose bill is kept open: it must be found again by a name. */
export function PayLaterNameSheet({
  initialName,
  initialPhone,
  onCancel,
  onSave,
}: {
  initialName: string;
  initialPhone: string;
  onCancel: () => void;
  onSave: (name: string, phone: string, customer: PelangganPusat | null) => void;
}) {
  const cache = useQueryClient();
  const [phone, setPhone] = useState(initialPhone);
  const [typedName, setTypedName] = useState(initialName);
  const [error, setError] = useState('');
  const [isSaving, setSaving] = useState(false);
  const isOpen = useIsOpen();
  const lookup = useBuyerLookup(phone);
  const knownName = lookup.st === 'lama' ? lookup.p.nama : '';
  const name = (knownName || typedName).trim();

  const save = async () => {
    if (isSaving) return;
    if (!name) return setError('Isi nama pembeli dulu.');
    if (!isPhoneEmptyOrValid(phone)) return setError('Nomor HP belum benar. Kosongkan bila tidak ada.');
    setSaving(true);
    const customer = await pelangganUntukNota(phone, name, lookup.st === 'mencari' ? undefined : lookup);
    if (customer) markBuyerReturning(cache, customer);
    // Cancelled while the server was asked: the bill must not be kept after all.
    if (!isOpen()) return;
    const { hp, sah } = rapikanHP(phone);
    onSave(customer?.nama || name, sah ? hp : phone.trim(), customer);
  };

  return (
    <FormSheet
      title="Bayar Nanti"
      subtitle="Pesanan ini atas nama siapa?"
      saveLabel="Simpan, Bayar Nanti"
      busyLabel="Menyimpan…"
      saving={{ save: () => void save(), busy: isSaving, error }}
      mayCancel
      onClose={onCancel}
    >
      <div className="flex flex-col gap-2">
        <TextField
          label="Nomor HP, boleh kosong"
          type="tel"
          maxLength={20}
          autoFocus
          autoComplete="off"
          example="0812 3456 7890"
          value={phone}
          onChange={(typed) => {
            setPhone(typed);
            setError('');
          }}
        />
        <BuyerLookupStatus lookup={lookup} />
      </div>
      <TextField
        label="Nama pembeli"
        maxLength={80}
        autoComplete="off"
        example="Ratna"
        value={knownName || typedName}
        lockedBy={knownName ? 'Satu nomor HP satu nama. Nama mengikuti data pelanggan nomor ini.' : undefined}
        hint="Nama dipakai untuk mencari bill ini di Open Bill saat pembeli membayar."
        onChange={(typed) => {
          setTypedName(typed);
          setError('');
        }}
      />
    </FormSheet>
  );
}

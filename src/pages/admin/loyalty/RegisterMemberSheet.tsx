/*
 * Collects name, phone and an optional birth date in a form sheet and creates a loyalty member for
 * the outlet. The fields are local state; on save they are checked, then sent with the signed-in
 * user's id, and the sheet closes when the save is done.
 */
import { useState } from 'react';
import { DateField } from '@/components/ui/DateField';
import { FormSheet } from '@/components/ui/FormSheet';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { todayWib } from '@/lib/time';
import { createLoyaltyMember } from '@/services/customers/loyalty-members';
import { useAuthStore } from '@/stores/auth.store';

export function RegisterMemberSheet({ outletId, onClose }: { outletId: string; onClose: () => void }) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [name, setName] = useState('');
  const [phone, setPhone] = useState('');
  const [birthDate, setBirthDate] = useState('');
  const saving = useSave(
    () => {
      // Throwing here stops the save before the service is called. Spaces alone count as empty.
      if (!name.trim()) throw new Error('Nama tidak boleh kosong.');
      if (!phone.trim()) throw new Error('Nomor HP tidak boleh kosong.');
      // An untouched date field is an empty string and goes out as null.
      return createLoyaltyMember(outletId, { name, phone, birthDate: birthDate || null }, userId);
    },
    { fallback: 'Gagal mendaftarkan member.', onDone: onClose },
  );
  return (
    <FormSheet
      title="Daftarkan Member Baru"
      saveLabel="Daftar Member"
      busyLabel="Mendaftarkan..."
      saving={saving}
      onClose={onClose}
    >
      <TextField label="Nama Lengkap *" example="Budi Santoso" value={name} onChange={setName} />
      <TextField label="Nomor HP *" type="tel" example="081234567890" value={phone} onChange={setPhone} />
      <DateField
        label="Tanggal Lahir (opsional)"
        max={todayWib()}
        value={birthDate}
        onChange={setBirthDate}
      />
    </FormSheet>
  );
}

/*
 * Edits the debtor of a sale on account without keeping a copy: each change hands the parent a
 * whole new debtor.
 */
import { TextField } from '@/components/ui/TextField';
import type { Debtor } from './use-checkout';

/** Who owes the money of a sale on account. */
export function DebtorFields({ debtor, onChange }: { debtor: Debtor; onChange: (debtor: Debtor) => void }) {
  // Typing in the name drops customerId, since the new text may no longer be that customer; phone
  // and due date leave it alone. A name of only spaces counts as missing.
  return (
    <>
      <TextField
        label="Nama penanggung (wajib)"
        error={debtor.name.trim() ? null : 'Nama wajib diisi — tanpa itu piutangnya tidak bisa ditagih.'}
        value={debtor.name}
        onChange={(name) => onChange({ ...debtor, name, customerId: null })}
      />
      <TextField
        label="Nomor HP (opsional)"
        type="tel"
        value={debtor.phone}
        onChange={(phone) => onChange({ ...debtor, phone })}
      />
      <TextField
        label="Jatuh tempo (opsional)"
        type="date"
        value={debtor.due}
        onChange={(due) => onChange({ ...debtor, due })}
      />
    </>
  );
}

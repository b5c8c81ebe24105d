import { useState } from 'react';
import { CustomerPickerDialog } from '@/components/CustomerPickerDialog';
import { Button } from '@/components/ui/Button';
import { DateField } from '@/components/ui/DateField';
import { TextField } from '@/components/ui/TextField';
import { useAppStore } from '@/stores/app.store';
import type { EnteredDebtor } from '@/services/payment/process-payment';

const NAME_NEEDED = 'Nama wajib diisi — tanpa itu piutangnya tidak bisa ditagih.';

/** Who owes the money of a sale on account. */
export function DebtorFields({
  debtor,
  onChange,
}: {
  debtor: EnteredDebtor;
  onChange: (debtor: EnteredDebtor) => void;
}) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const [isPicking, setPicking] = useState(false);
  const [wasLeft, setWasLeft] = useState(false);
  const isMissing = debtor.name.trim() === '';
  return (
    <>
      <div className="flex items-start gap-2 max-tegak:flex-col max-tegak:items-stretch">
        <TextField
          className="flex-1"
          label="Nama penanggung (wajib)"
          hint={isMissing && NAME_NEEDED}
          error={isMissing && wasLeft ? NAME_NEEDED : null}
          value={debtor.name}
          onBlur={() => setWasLeft(true)}
          onChange={(name) => onChange({ ...debtor, name, customerId: null })}
        />
        <Button size="sedang" className="mt-6 shrink-0 px-3! max-tegak:mt-0" onClick={() => setPicking(true)}>
          {debtor.customerId ? 'Terdaftar' : 'Pilih pelanggan'}
        </Button>
      </div>
      <TextField
        label="Nomor HP (opsional)"
        type="tel"
        value={debtor.phone}
        onChange={(phone) => onChange({ ...debtor, phone })}
      />
      <DateField
        label="Jatuh tempo (opsional)"
        value={debtor.due}
        onChange={(due) => onChange({ ...debtor, due })}
      />
      {isPicking && (
        <CustomerPickerDialog
          outletId={outletId}
          initialSearch={debtor.customerId ? '' : debtor.name}
          onPick={({ id, name, phone }) => {
            onChange({ ...debtor, customerId: id, name, phone: phone || debtor.phone });
            setPicking(false);
          }}
          onClose={() => setPicking(false)}
        />
      )}
    </>
  );
}

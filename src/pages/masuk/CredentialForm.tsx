import { useState } from 'react';
import { ActorVerificationField, useActorProof } from '@/components/ActorVerificationField';
import { PinField } from '@/components/PinField';
import { ResultLine } from '@/components/ui/ResultLine';
import { Button } from '@/components/ui/Button';
import { PasswordField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import {
  MIN_PASSWORD_LENGTH,
  replaceBuiltInCredentials,
} from '@/services/accounts/kredensial-bawaan.service';

export interface NewCredentials {
  sandi?: string;
  pin?: string;
  sandiPelaku?: string;
}

/** New secrets for an account, each typed twice. */
export function CredentialForm({
  targetId,
  actorId,
  asks,
  label,
  onDone,
  onSave,
}: {
  targetId: string;
  actorId: string;
  asks: { sandi?: boolean; pin?: boolean; sandiPelaku?: boolean };
  label: string;
  onDone: () => unknown;
  /** In place of replacing built-in credentials. */
  onSave?: (values: NewCredentials) => Promise<void>;
}) {
  const [sandi, setSandi] = useState({ new: '', repeated: '' });
  const [pin, setPin] = useState({ new: '', repeated: '' });
  const [sandiPelaku, setSandiPelaku] = useState('');
  const proof = useActorProof(actorId, targetId, !onSave && asks.pin);

  const { save, busy, error } = useSave(
    async () => {
      if (asks.sandi && sandi.new !== sandi.repeated) throw new Error('Ulangan sandi tidak sama.');
      if (asks.pin && pin.new !== pin.repeated) throw new Error('Ulangan PIN tidak sama.');
      const values = { sandi: asks.sandi ? sandi.new : undefined, pin: asks.pin ? pin.new : undefined };
      await (onSave
        ? onSave({ ...values, sandiPelaku: asks.sandiPelaku ? sandiPelaku : undefined })
        : replaceBuiltInCredentials(targetId, values, actorId, proof.bukti));
    },
    { onDone },
  );
  const complete =
    (!asks.sandi || (sandi.new.length >= MIN_PASSWORD_LENGTH && sandi.repeated !== '')) &&
    (!asks.pin || (pin.new.length === 6 && pin.repeated.length === 6)) &&
    (!asks.sandiPelaku || sandiPelaku !== '') &&
    proof.lengkap;

  return (
    <form
      className="flex flex-col gap-3"
      onSubmit={(event) => {
        event.preventDefault();
        if (complete) save();
      }}
    >
      {asks.sandi && (
        <>
          <PasswordField
            label={`Sandi baru, minimal ${MIN_PASSWORD_LENGTH} karakter`}
            autoComplete="new-password"
            value={sandi.new}
            onChange={(typed) => setSandi({ ...sandi, new: typed })}
          />
          <PasswordField
            label="Ulangi sandi baru"
            autoComplete="new-password"
            value={sandi.repeated}
            onChange={(typed) => setSandi({ ...sandi, repeated: typed })}
          />
        </>
      )}
      {asks.pin && (
        <div className="grid items-start gap-3 tegak:grid-cols-2">
          <PinField
            label="PIN baru"
            value={pin.new}
            onChange={(typed) => setPin({ ...pin, new: typed })}
            hint="Hindari angka yang sama semua, angka berurutan dan PIN bawaan."
          />
          <PinField
            label="Ulangi PIN baru"
            value={pin.repeated}
            onChange={(typed) => setPin({ ...pin, repeated: typed })}
          />
        </div>
      )}
      {asks.sandiPelaku && (
        <PasswordField
          label="Sandi dashboard Anda"
          autoComplete="off"
          value={sandiPelaku}
          onChange={setSandiPelaku}
        />
      )}
      <ActorVerificationField proof={proof} />
      <ResultLine error={error} />
      <Button kind="aksi" type="submit" disabled={!complete} busy={busy && 'Menyimpan…'}>
        {label}
      </Button>
    </form>
  );
}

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
  password?: string;
  pin?: string;
  actorPassword?: string;
}

/** New secrets for an account, each typed twice. */
export function CredentialForm({
  targetId,
  actorId,
  asks,
  label,
  isScreen,
  onDone,
  onSave,
}: {
  targetId: string;
  actorId: string;
  asks: { password?: boolean; pin?: boolean; actorPassword?: boolean };
  label: string;
  /** The form is what the whole screen is about: its button stays in sight. */
  isScreen?: boolean;
  onDone: () => unknown;
  /** In place of replacing built-in credentials. */
  onSave?: (values: NewCredentials) => Promise<void>;
}) {
  const [password, setPassword] = useState({ new: '', repeated: '' });
  const [pin, setPin] = useState({ new: '', repeated: '' });
  const [actorPassword, setActorPassword] = useState('');
  const proof = useActorProof(actorId, targetId, !onSave && asks.pin);

  const { save, busy, error } = useSave(
    async () => {
      if (asks.password && password.new !== password.repeated) throw new Error('Ulangan sandi tidak sama.');
      if (asks.pin && pin.new !== pin.repeated) throw new Error('Ulangan PIN tidak sama.');
      const values = {
        password: asks.password ? password.new : undefined,
        pin: asks.pin ? pin.new : undefined,
      };
      await (onSave
        ? onSave({ ...values, actorPassword: asks.actorPassword ? actorPassword : undefined })
        : replaceBuiltInCredentials(
            targetId,
            { sandi: values.password, pin: values.pin },
            actorId,
            proof.given,
          ));
    },
    { onDone },
  );
  const complete =
    (!asks.password || (password.new.length >= MIN_PASSWORD_LENGTH && password.repeated !== '')) &&
    (!asks.pin || (pin.new.length === 6 && pin.repeated.length === 6)) &&
    (!asks.actorPassword || actorPassword !== '') &&
    proof.isComplete;

  return (
    <form
      className="flex flex-col gap-3 pendek:[&_[data-field]]:scroll-mb-20"
      onSubmit={(event) => {
        event.preventDefault();
        if (complete) save();
      }}
    >
      {asks.password && (
        <div className="grid items-end gap-3 tegak:pendek:grid-cols-2">
          <PasswordField
            label={`Sandi baru, minimal ${MIN_PASSWORD_LENGTH} karakter`}
            value={password.new}
            onChange={(typed) => setPassword({ ...password, new: typed })}
          />
          <PasswordField
            label="Ulangi sandi baru"
            value={password.repeated}
            onChange={(typed) => setPassword({ ...password, repeated: typed })}
          />
        </div>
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
      {asks.actorPassword && (
        <PasswordField label="Sandi dashboard Anda" value={actorPassword} onChange={setActorPassword} />
      )}
      <ActorVerificationField proof={proof} />
      <ResultLine error={error} />
      <div
        className={`flex flex-col ${isScreen ? 'pendek:sticky pendek:bottom-0 pendek:-my-2 pendek:bg-meja pendek:py-2' : ''}`}
      >
        <Button kind="aksi" type="submit" disabled={!complete} busy={busy && 'Menyimpan…'}>
          {label}
        </Button>
      </div>
    </form>
  );
}

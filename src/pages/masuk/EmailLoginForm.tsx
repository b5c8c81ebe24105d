import { useState } from 'react';
import { ResultLine } from '@/components/ui/ResultLine';
import { Button } from '@/components/ui/Button';
import { PasswordField, TextField } from '@/components/ui/TextField';
import { useAuthStore } from '@/stores/auth.store';
import { useSignIn } from './use-sign-in';

export function EmailLoginForm({
  initialEmail = '',
  initialPassword = '',
}: {
  initialEmail?: string;
  initialPassword?: string;
}) {
  const [email, setEmail] = useState(initialEmail);
  const [password, setPassword] = useState(initialPassword);
  const { error, busy, attempt } = useSignIn();
  return (
    <form
      noValidate
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        event.preventDefault();
        void attempt(() => useAuthStore.getState().loginEmail(email, password));
      }}
    >
      <TextField
        label="Email"
        type="email"
        inputMode="email"
        autoComplete="off"
        autoCapitalize="none"
        required
        tall
        example="owner@kafeanda.id"
        value={email}
        onChange={setEmail}
      />
      <PasswordField label="Kata Sandi" required tall value={password} onChange={setPassword} />
      <ResultLine error={error} />
      <Button kind="aksi" type="submit" busy={busy && 'Memproses...'}>
        Masuk
      </Button>
    </form>
  );
}

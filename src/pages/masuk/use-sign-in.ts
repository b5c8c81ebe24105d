import { useState } from 'react';
import type { SignInResult } from '@/stores/auth.store';

/** One try at a time, and every failure in words: also that of a database which does not answer. */
export function useSignIn() {
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);

  const attempt = async (signIn: () => Promise<SignInResult>): Promise<boolean> => {
    if (busy) return false;
    setBusy(true);
    setError('');
    const result = await signIn().catch(() => ({ ok: false, error: '' }) as const);
    setBusy(false);
    if (!result.ok) setError(result.error || 'Gagal login');
    return result.ok;
  };
  return { error, busy, attempt, clearError: () => setError('') };
}

import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { actorProofQuery } from '@/services/accounts/kredensial.queries';
import { PinField } from './PinField';
import { PasswordField } from './ui/TextField';

export interface ActorProof {
  needed: boolean;
  kind: 'pin' | 'sandi';
  typed: string;
  setTyped: (typed: string) => void;
  /** Enough is typed to go on; also when nothing is needed. */
  isComplete: boolean;
  given: { pin?: string; sandi?: string };
}

/** A PIN that the central server keeps is set only by somebody who proves himself there. */
export function useActorProof(actorId: string, targetId: string, active = true): ActorProof {
  const [typed, setTyped] = useState('');
  const { data } = useQuery(actorProofQuery(actorId, targetId));
  const needed = active && data?.needed === true;
  const kind = data?.kind ?? 'pin';
  const complete = kind === 'pin' ? typed.length === 6 : typed !== '';
  return {
    needed,
    kind,
    typed,
    setTyped,
    isComplete: !needed || complete,
    given: needed ? { [kind]: typed } : {},
  };
}

export function ActorVerificationField({ proof }: { proof: ActorProof }) {
  if (!proof.needed) return null;
  const field = { value: proof.typed, onChange: proof.setTyped };
  const explanation = 'PIN akun ini disimpan di pusat dan berlaku di semua tablet.';
  return proof.kind === 'pin' ? (
    <PinField
      {...field}
      label="PIN Anda"
      hint={`${explanation} Ketik PIN Anda sendiri untuk mengesahkannya.`}
    />
  ) : (
    <PasswordField
      {...field}
      label="Sandi dashboard Anda"
      hint={`${explanation} Ketik sandi dashboard Anda untuk mengesahkannya.`}
    />
  );
}

import { queryOptions } from '@tanstack/react-query';
import { akunDikelolaPusat, buktiYangDiminta } from './akun-pin.service';
import { getSecurityQuestion } from './kredensial.service';

/** With what a user proves a change of the own PIN. Changes once the server holds a PIN. */
export const ownPinProofQuery = (userId: string) =>
  queryOptions({
    queryKey: ['bukti-ganti-pin', userId],
    queryFn: () => buktiYangDiminta(userId),
  });

export const securityQuestionQuery = (userId: string) =>
  queryOptions({
    queryKey: ['security-question', userId],
    queryFn: () => getSecurityQuestion(userId),
  });

/** Whether a new PIN of the target needs the actor's proof, and which. */
export const actorProofQuery = (actorId: string, targetId: string) =>
  queryOptions({
    queryKey: ['bukti-pelaku', actorId, targetId],
    queryFn: async () => {
      const [needed, kind] = await Promise.all([akunDikelolaPusat(targetId), buktiYangDiminta(actorId)]);
      return { needed, kind };
    },
  });

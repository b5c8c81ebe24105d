import type { Business, ServerAccount } from './business';
import type { Call } from './server';

/** The token names the business that it belongs to, as the tablet reads it, and whatever else the server needs. */
export function accessToken(tenantId: string, claims: object = {}): string {
  const payload = Buffer.from(JSON.stringify({ tid: tenantId, ...claims })).toString('base64url');
  return ['kepala', payload, 'ttd'].join('.');
}

/** Whoever asks with the token of a sign-in. */
export function signedInAccount({ headers }: Call, business: Business): ServerAccount | undefined {
  const [head, payload, signature] = headers.authorization?.replace('Bearer ', '').split('.') ?? [];
  if (head !== 'kepala' || signature !== 'ttd') return undefined;
  const { tid, sub } = JSON.parse(Buffer.from(payload ?? '', 'base64url').toString()) as {
    tid?: string;
    sub?: string;
  };
  return tid === business.id ? business.accounts.find(({ id }) => id === sub) : undefined;
}

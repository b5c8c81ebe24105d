/*
 * Asks the central server for the newest version and turns each outcome into a VersionCheck. The
 * request and its failures are sorted first; a body that did arrive goes to judge, which checks
 * its fields before it compares versions. Callers look at the newer flag and find either a
 * cleaned-up version or a reason.
 */
import { APP_VERSION } from '@/lib/web/app-version';
import { askServer } from '@/services/central/ask-server';
import { resolveServerBaseUrl } from '@/services/central/server-address';

const LIMIT_MS = 8000;

export interface LatestVersion {
  version_code: number;
  version_name: string;
  download_url: string;
  /** The app asks again at every start until it is installed. */
  wajib: boolean;
  catatan?: string;
}

export type VersionCheck = { newer: true; latest: LatestVersion } | { newer: false; reason: string };

export const REASON_OFFLINE = 'luring';
export const REASON_UP_TO_DATE = 'sudah versi terbaru';

/** Asks the server for the newest version. Never fails: what went wrong is the reason. */
export async function checkLatestVersion(): Promise<VersionCheck> {
  // A server address that can't be resolved ends in the same catch as a failed request, and null
  // then counts as offline.
  const answer = await resolveServerBaseUrl()
    .then((base) => askServer({ path: '/api/v1/mobile/versi-terbaru', as: { base }, limitMs: LIMIT_MS }))
    .catch(() => null);
  if (answer?.kind === 'refused') return { newer: false, reason: `server menjawab ${answer.status}` };
  // A body of null still goes to judge and is called incomplete; only an undefined reply falls
  // through.
  if (answer?.kind === 'done' && answer.reply !== undefined) return judge(answer.reply);
  // A status without a usable reply shows that the server was reached, so that isn't called
  // offline.
  const begun = answer?.kind === 'done' || answer?.status !== undefined;
  return { newer: false, reason: begun ? 'jawaban tidak dikenal' : REASON_OFFLINE };
}

function judge(answer: unknown): VersionCheck {
  const latest = (answer ?? {}) as Partial<LatestVersion>;
  // A code sent as "12" becomes 12. A missing one becomes NaN and is turned down below, as 0 is.
  const code = Number(latest.version_code);
  if (!code || !isWebAddress(latest.download_url)) return { newer: false, reason: 'jawaban tidak lengkap' };
  if (code <= APP_VERSION.kode) return { newer: false, reason: REASON_UP_TO_DATE };
  return {
    newer: true,
    latest: {
      version_code: code,
      version_name: String(latest.version_name ?? ''),
      download_url: latest.download_url,
      wajib: latest.wajib === true,
      catatan: latest.catatan ? String(latest.catatan) : undefined,
    },
  };
}

/**
 * Parsing alone isn't enough, as javascript: addresses parse too. canParse goes first because new
 * URL throws on text that is no address.
 */
function isWebAddress(address: unknown): address is string {
  return (
    typeof address === 'string' &&
    URL.canParse(address) &&
    ['https:', 'http:'].includes(new URL(address).protocol)
  );
}

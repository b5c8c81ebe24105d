import { query, runBatch } from '@/db/background';
import { deleteSettingStatement, readSettings, settingUpsertStatement } from '@/db/settings';

const OWN_KEY = 'outlet_pusat_id';
/** The last answer was about another business's outlet: after a mix-up of tokens, for instance. */
export const STRANGE_OUTLET_KEY = 'outlet_lain_menjawab';

const PESAN_OUTLET_LAIN =
  'Pusat mengirim data outlet lain. Tidak ada yang disimpan. Hubungi dukungan Sorvena sebelum memakai tablet ini lagi.';

/**
 * Another business's answer would take this menu away and bring in its owner. What was sold here would go into its
 * books, so nothing is sent either until the own outlet answers again.
 */
export async function assertOwnOutlet(sentId: string): Promise<void> {
  const { [OWN_KEY]: own, [STRANGE_OUTLET_KEY]: strange } = await readSettings(
    [OWN_KEY, STRANGE_OUTLET_KEY],
    query,
  );
  if (!own || !sentId) return;
  if (sentId !== own) {
    await runBatch([settingUpsertStatement(STRANGE_OUTLET_KEY, sentId)]);
    throw new Error(PESAN_OUTLET_LAIN);
  }
  if (strange !== undefined) await runBatch([deleteSettingStatement(STRANGE_OUTLET_KEY)]);
}

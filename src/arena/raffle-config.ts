import { runBatch } from '@/db/background';
import type { BatchStatement, Query } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { parseArenaConfig, type ArenaRaffleConfig } from '@/lib/arena/raffle';

const KEY = 'arena_konfigurasi';

/** The draws as the server has last told them; null as long as it hasn't. */
export async function readArenaConfig(read: Query): Promise<ArenaRaffleConfig | null> {
  return parseArenaConfig(await readSetting(KEY, read));
}

export async function saveArenaConfig(config: ArenaRaffleConfig, read: Query): Promise<void> {
  const text = JSON.stringify(config);
  if (text === (await readSetting(KEY, read))) return;
  const known = config.undian.map(({ id, urutan_terakhir }) => raiseSequence(id, urutan_terakhir));
  await runBatch([settingUpsertStatement(KEY, text), ...known]);
}

/** Numbers only grow. */
export function raiseSequence(drawId: string, sequence: number): BatchStatement {
  return {
    statement: `INSERT INTO arena_kupon_urutan (undian_id, urutan) VALUES (?, ?)
      ON CONFLICT (undian_id) DO UPDATE SET urutan = MAX(urutan, excluded.urutan)`,
    values: [drawId, sequence],
  };
}

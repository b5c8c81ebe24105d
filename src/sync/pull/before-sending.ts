import { query } from '@/db/background';
import { RESTORED_KEY } from '@/db/data-epoch';
import { readSettings } from '@/db/settings';
import { STRANGE_OUTLET_KEY } from './own-outlet';

/** Whether nothing may leave before the own outlet has answered: else old data or another business's books suffer. */
export async function mustHearServerFirst(): Promise<boolean> {
  return Object.keys(await readSettings([RESTORED_KEY, STRANGE_OUTLET_KEY], query)).length > 0;
}

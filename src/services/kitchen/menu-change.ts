import { queryOptions } from '@tanstack/react-query';
import { getFirst, query } from '@/db/database';
import type { Approval } from '@/lib/people/approval';
import { newId } from '@/lib/uuid';
import { askServer, GalatBelumTersambung, type ServerQuestion } from '@/services/central/ask-server';

/** Dishes that were paid before the kitchen refused them. Only the central server moves their money. */

export interface MenuRejectRequest {
  /** The same again when the answer got lost: the server pays back once. */
  id: string;
  order_id: string;
  order_item_id: string;
  /** How many portions; without a number, the whole line. */
  jumlah?: number;
  alasan: string;
  user_id: string;
  approved_by?: Approval;
}

export interface RejectedMenuEntry {
  id: string;
  status: string;
  nama_menu: string;
  jumlah: number;
  pembeli: string | null;
  hp: string | null;
  nota_nomor: string;
  /** What has gone to the member's balance. */
  nilai: number;
  arena_sesi_id: string | null;
  batas: string;
}

export interface MenuDecisionRequest {
  pilihan: 'saldo' | 'ganti';
  items?: { menu_item_id: string; variant_id?: string; quantity: number }[];
  user_id: string;
}

export interface MenuDecisionResult {
  /** The balance has paid for all of the replacement. */
  lunas: boolean;
  total: number;
  sisa_saldo: number;
  ganti?: { kurang?: number } | null;
}

export class MenuChangeError extends Error {
  override readonly name = 'MenuChangeError';
}

const PATH = '/api/v1/mobile/sync/ganti-menu';
const LIMIT_MS = 15_000;
const POLL_MS = 20_000;

export const menuChangesQuery = queryOptions({
  queryKey: ['ganti-menu'],
  queryFn: async () => (await listMenuChanges()).filter(({ status }) => status === 'menunggu'),
  // Only the server knows of them.
  meta: { outside: true },
  refetchInterval: POLL_MS,
  retry: false,
});

export const replacementMenuQuery = queryOptions({
  queryKey: ['menu-pengganti'],
  queryFn: loadReplacementMenu,
});

/** By line, until the server has said yes: whoever tries again, from another sheet, too, means the same refusal. */
const unanswered = new Map<string, string>();
export const refusalIdOf = (lineId: string): string => unanswered.get(lineId) ?? newId();

export async function rejectPaidItem({
  jumlah,
  ...request
}: MenuRejectRequest): Promise<{ nilai: number; pembeli?: string | null }> {
  const line = await getFirst<{ quantity: number }>('SELECT quantity FROM order_items WHERE id = ?', [
    request.order_item_id,
  ]);
  // Without a number the server also pays back the portions that are made already.
  const isWhole = jumlah === undefined || jumlah === line?.quantity;
  const body = isWhole ? request : { ...request, jumlah };
  unanswered.set(request.order_item_id, request.id);
  const answer = await callMenuChangeApi<{ nilai: number; pembeli?: string | null }>('/tolak', {
    method: 'POST',
    body,
  });
  unanswered.delete(request.order_item_id);
  return answer;
}

export async function listMenuChanges(): Promise<RejectedMenuEntry[]> {
  return (await callMenuChangeApi<RejectedMenuEntry[] | null>('')) ?? [];
}

export function decideMenuChange(id: string, decision: MenuDecisionRequest): Promise<MenuDecisionResult> {
  return callMenuChangeApi(`/${encodeURIComponent(id)}/putus`, { method: 'POST', body: decision });
}

/** What can be cooked without asking the buyer anything more. */
export async function loadReplacementMenu() {
  const [items, variants] = await Promise.all([
    query<{ id: string; name: string; base_price: number }>(
      `SELECT id, name, base_price FROM menu_items
       WHERE is_active = 1 AND is_available = 1 AND COALESCE(jenis_item, '') <> 'jasa'
         AND NOT EXISTS (SELECT 1 FROM item_modifiers AS tautan JOIN modifiers ON modifiers.id = tautan.modifier_id
           WHERE tautan.item_id = menu_items.id AND (modifiers.is_required = 1 OR modifiers.min_select > 0))
       ORDER BY name LIMIT 500`,
    ),
    query<{ id: string; item_id: string; name: string }>(
      'SELECT id, item_id, name FROM item_variants WHERE is_active = 1 ORDER BY name',
    ),
  ]);
  return { items, variants };
}

async function callMenuChangeApi<Data>(
  suffix: string,
  options: Pick<ServerQuestion, 'method' | 'body'> = {},
): Promise<Data> {
  const answer = await askServer({
    path: `${PATH}${suffix}`,
    ...options,
    as: 'registered',
    limitMs: LIMIT_MS,
  });
  if (answer.kind === 'done') return answer.data as Data;
  if (answer.kind === 'refused') {
    const { message, reply, status } = answer;
    const said = message || (typeof reply.message === 'string' && reply.message);
    throw new MenuChangeError(said || `Pusat menolak (kode ${status}).`);
  }
  throw new MenuChangeError(
    answer.error instanceof GalatBelumTersambung
      ? 'Tablet belum tersambung ke pusat.'
      : 'Butuh internet. Periksa koneksi lalu coba lagi.',
  );
}

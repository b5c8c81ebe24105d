import { auditStatement } from '@/db/audit';
import { getFirst, query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { hasChanges, insertRow, updateRow } from '@/db/statements';
import { validateCustomer } from '@/lib/people/customer-rules';
import { collapseSpaces } from '@/lib/text';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { hearNewsFirst } from '@/services/central/hear-news';

type Customer = Tables['customers'];

/** A customer with what is still owed on account. */
export interface CustomerListRow extends Pick<
  Customer,
  'id' | 'outlet_id' | 'name' | 'phone' | 'address' | 'notes' | 'member_id' | 'is_active'
> {
  sisa_piutang: number;
  bon_terbuka: number;
}

/** What is left out stays as it is. */
export interface SaveCustomerRequest {
  /** Null for a new customer. */
  id: string | null;
  outletId: string;
  /** A new customer needs one. */
  name?: string;
  phone?: string | null;
  address?: string | null;
  notes?: string | null;
  memberId?: string | null;
  aktif?: boolean;
  userId: string;
}

type CustomersById = ReadonlyMap<string, Customer>;

/** The customer, or null for one who is gone or belongs elsewhere. */
export function findActiveCustomer(
  customers: CustomersById,
  customerId: string | null | undefined,
  outletId: string,
): Customer | null {
  const customer = customers.get(customerId ?? '');
  return customer?.outlet_id === outletId && customer.is_active === 1 ? customer : null;
}

/** As above, for a customer who was chosen and must be there. */
export function getActiveCustomer(
  customers: CustomersById,
  customerId: string | null | undefined,
  outletId: string,
): Customer | null {
  const customer = findActiveCustomer(customers, customerId, outletId);
  if (customer || !customerId) return customer;
  throw new Error('Pelanggan itu tidak ada atau sudah nonaktif di outlet ini. Pilih ulang pelanggannya.');
}

/** By name, active ones first. */
export function listCustomers(outletId: string, { nonaktif = false } = {}): Promise<CustomerListRow[]> {
  return query(
    `SELECT c.id, c.outlet_id, c.name, c.phone, c.address, c.notes, c.member_id, c.is_active,
       COALESCE(bon.sisa, 0) AS sisa_piutang, COALESCE(bon.jumlah, 0) AS bon_terbuka
     FROM customers c LEFT JOIN (
       SELECT customer_id, SUM(amount - paid_amount) AS sisa, COUNT(*) AS jumlah
       FROM receivables WHERE status = 'open' GROUP BY customer_id
     ) AS bon ON bon.customer_id = c.id
     WHERE c.outlet_id = ? AND c.is_active >= ?
     ORDER BY c.is_active DESC, c.name COLLATE NOCASE, c.id`,
    [outletId, nonaktif ? 0 : 1],
  );
}

/** Creates or changes a customer, and gives the id. */
export async function saveCustomer(request: SaveCustomerRequest): Promise<string> {
  const { outletId, userId } = request;
  await assertUserActive(userId);
  // The whole row is sent: it should hold what others have changed of it.
  if (request.id) await hearNewsFirst();
  const stored = request.id
    ? await getFirst<Customer>('SELECT * FROM customers WHERE id = ? AND outlet_id = ?', [
        request.id,
        outletId,
      ])
    : null;
  if (request.id && !stored) throw new Error('Pelanggan tidak ditemukan di outlet ini.');
  const aktif = request.aktif ?? stored?.is_active !== 0;
  const textOf = (column: 'name' | 'phone' | 'address' | 'notes') =>
    (request[column] === undefined ? stored?.[column] : request[column])?.trim() ?? '';
  const [name, phone] = [textOf('name'), textOf('phone')];
  const [address, notes] = [textOf('address'), textOf('notes')];
  const refusal = validateCustomer(
    { id: request.id, name, phone, address, notes, aktif },
    await query<Customer>('SELECT id, name, is_active FROM customers WHERE outlet_id = ?', [outletId]),
  );
  if (refusal) throw new Error(refusal);
  const { memberId } = request;
  if (memberId && memberId !== stored?.member_id) await assertMemberOfOutlet(memberId, outletId);

  const id = stored?.id ?? newId();
  const now = nowIso();
  const given = (column: 'phone' | 'address' | 'notes', text: string) =>
    request[column] === undefined ? undefined : text || null;
  const customer = {
    name: request.name === undefined ? undefined : collapseSpaces(name),
    phone: given('phone', phone),
    address: given('address', address),
    notes: given('notes', notes),
    member_id: memberId,
    is_active: request.aktif === undefined && stored ? undefined : Number(aktif),
  };
  if (stored && !hasChanges(customer)) return id;
  await runBatch([
    stored
      ? updateRow('customers', id, customer)
      : insertRow('customers', {
          id,
          outlet_id: outletId,
          created_by: userId,
          created_at: now,
          ...customer,
        }),
    auditStatement({
      category: 'setting',
      action: stored ? 'pelanggan_ubah' : 'pelanggan_baru',
      userId,
      targetType: 'customer',
      targetId: id,
      detail: { name: collapseSpaces(name), aktif },
    }),
  ]);
  return id;
}

export async function assertUserActive(userId: string): Promise<void> {
  const user = await getFirst('SELECT 1 FROM users WHERE id = ? AND is_active = 1', [userId]);
  if (!user) throw new Error('Akun Anda tidak aktif. Masuk ulang lalu coba lagi.');
}

async function assertMemberOfOutlet(memberId: string, outletId: string): Promise<void> {
  const member = await getFirst('SELECT 1 FROM loyalty_members WHERE id = ? AND outlet_id = ?', [
    memberId,
    outletId,
  ]);
  if (!member) throw new Error('Member itu tidak ada di outlet ini.');
}

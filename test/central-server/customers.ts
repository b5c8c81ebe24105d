/*
 * Keeps the customers of a business by phone number and lets tablets look up, add and verify them.
 * Lookup and adding share one answer, which joins the customer with the membership facts held
 * under the same number; these may exist without a customer.
 */
import type { Business } from './business';
import type { Reply, Routes } from './server';
import { asTablet } from './tablets';

/** A phone's customer, and what the business knows of its memberships. */
export interface ServerCustomer {
  hp: string;
  nama: string;
  kode: string;
  terverifikasi?: boolean;
}

const PATH = '/api/v1/mobile/sync/pelanggan';

export const customerRoutes: Routes = {
  [`GET ${PATH}`]: asTablet(({ query }, business) => answer(business, query.get('hp') ?? '')),

  [`PUT ${PATH}`]: asTablet(({ body }, business) => {
    const hp = String(body.hp);
    // Counted before the push, so the first customer gets 1001 and the second 1002.
    const kode = String(1001 + business.customers.length);
    // A number already known keeps its name and code; the request then only reads.
    if (!customerOf(business, hp)) business.customers.push({ hp, nama: String(body.nama), kode });
    return answer(business, hp);
  }),

  [`POST ${PATH}/aktifkan`]: asTablet(({ body }, business) => {
    const customer = customerOf(business, String(body.hp));
    if (!customer) return { status: 404, body: { error: 'Nomor ini belum punya kode pribadi.' } };
    customer.terverifikasi = true;
    return { body: { data: { pelanggan: customer } } };
  }),
};

function answer(business: Business, hp: string): Reply {
  const pelanggan = customerOf(business, hp);
  return { body: { data: { ada: Boolean(pelanggan), pelanggan, member: business.memberFacts[hp] } } };
}

function customerOf(business: Business, hp: string): ServerCustomer | undefined {
  return business.customers.find((customer) => customer.hp === hp);
}

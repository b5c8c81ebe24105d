/*
 * Checks when an outlet's payment settings may be saved, and which merchant details the save
 * writes. Each test builds a form from a stored outlet and passes it on with that outlet and the
 * state of the QRIS picture. The outlet is read anew from a sample database before each test, so
 * no test sees another's changes.
 */
import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { getFirst } from '@/db/database';
import type { AcceptedQris, QrisPayload } from '@/lib/money/qris';
import type { QrisSource } from '@/services/settings/qris-picture.service';
import {
  outletChanges,
  outletFormProblem,
  storedOutletForm,
  type Outlet,
  type OutletForm,
  type QrisPicture,
} from './outlet-form';

const MERCHANT: AcceptedQris = {
  ok: true,
  payload: '',
  nmid: 'ID1020304050607',
  nama: 'KEDAI SERAMBI',
  kota: 'BANDUNG',
  penerbit: ['ID.CO.CONTOH.WWW'],
  nominalTetap: null,
  biayaLayanan: null,
};
const none: QrisPicture = { isBusy: false, found: null };
/**
 * Wraps a reading as a finished one, taken from the tablet's picture unless another source is
 * named.
 */
const found = (reading: QrisPayload, asal: QrisSource = 'tablet'): QrisPicture => ({
  isBusy: false,
  found: { reading, asal },
});

let outlet: Outlet;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  // QRIS starts switched off, so switching it on in the form is a real change, and a picture is
  // already stored.
  outlet = {
    ...(await getFirst<Outlet>('SELECT * FROM outlets'))!,
    payment_qris: 0,
    qris_image_path: 'qris/a.jpg',
  };
});

/**
 * Transfer is switched off, so that no demand for bank details gets in the way of the QRIS
 * messages.
 */
const byQris = (qrisMode: OutletForm['qrisMode']): OutletForm => ({
  ...storedOutletForm(outlet),
  payment_qris: true,
  payment_transfer: false,
  qrisMode,
});

// The pattern is the expected refusal, and null means that the form can be saved. A fixed amount
// of 15000 is refused only in static mode.
test.each<[string, OutletForm['qrisMode'], QrisPicture, RegExp | null]>([
  ['guests type the amount, whatever the picture says', 'static', found({ ok: false, alasan: 'x' }), null],
  ['the picture demands an amount', 'static', found({ ...MERCHANT, nominalTetap: '15000' }), /Rp 15\.000/],
  ['the amount of the picture gives way', 'dynamic', found({ ...MERCHANT, nominalTetap: '15000' }), null],
  ['the picture is still being read', 'dynamic', { isBusy: true, found: null }, /sedang dibaca/],
  ['no picture', 'dynamic', none, /terbaca sah\. Unggah gambar QRIS dulu\.$/],
  ['no code in the picture', 'dynamic', found({ ok: false, alasan: 'Tidak ada.' }), /sah\. Tidak ada\.$/],
])('payment by QRIS can be saved, or not: %s', (_, mode, picture, problem) => {
  const said = outletFormProblem(byQris(mode), outlet, picture);
  if (problem) expect(said).toMatch(problem);
  else expect(said).toBeNull();
});

test('payment by QRIS needs a picture from somewhere', () => {
  const bare = { ...outlet, qris_image_path: null };
  expect(outletFormProblem(byQris('static'), bare, none)).toMatch(/^Upload gambar QRIS statis/);
  // A picture known only by its qris_image_url is enough.
  expect(outletFormProblem(byQris('static'), { ...bare, qris_image_url: 'uploads/a.png' }, none)).toBeNull();
});

test('a new outlet changes its phone number before anybody has set up QRIS and transfer', () => {
  // Both methods are on but not set up. That blocks nothing as long as the form leaves them alone;
  // touching the bank name or the QRIS mode brings the refusals below.
  const fresh = { ...outlet, payment_qris: 1, payment_transfer: 1, qris_image_path: null };
  const form = { ...storedOutletForm(fresh), phone: '0227001122' };
  expect(outletFormProblem(form, fresh, none)).toBeNull();
  expect(outletFormProblem({ ...form, bankName: 'BCA' }, fresh, none)).toMatch(/^Pembayaran transfer/);
  expect(outletFormProblem({ ...form, qrisMode: 'dynamic' }, fresh, none)).toMatch(/^Nominal otomatis/);
});

test("the picture names the merchant, except over what came complete with the dashboard's", () => {
  const stored = { qris_merchant_name: 'Kedai Pusat', qris_nmid: 'ID1', qris_merchant_city: 'Jakarta' };
  const read = {
    qris_merchant_name: 'KEDAI SERAMBI',
    qris_nmid: 'ID1020304050607',
    qris_merchant_city: 'BANDUNG',
  };
  const form = byQris('dynamic');
  // Complete stored details plus a qris_image_url: only this combination keeps the stored merchant
  // over a picture read on the tablet.
  const shared = { ...outlet, ...stored, qris_image_url: 'uploads/a.png' };
  expect(outletChanges(form, { ...outlet, ...stored }, found(MERCHANT))).toMatchObject(read);
  expect(outletChanges(form, shared, found(MERCHANT))).toMatchObject(stored);
  // A reading that comes from the 'dasbor' picture itself does replace the stored details.
  expect(outletChanges(form, shared, found(MERCHANT, 'dasbor'))).toMatchObject(read);
  // A blank NMID makes the stored details incomplete, so all three are taken from the picture.
  expect(outletChanges(form, { ...shared, qris_nmid: ' ' }, found(MERCHANT))).toMatchObject(read);
});

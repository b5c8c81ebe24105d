import { expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { readTableColumns } from '@/db/table-columns';
import { TIME_COLUMNS } from '@/db/time-columns';
import { spellAsHere } from './spelling';

const UTC = '2026-12-29T11:30:00.000Z';

/** Text that is no time: it comes as it was written, whatever it looks like. */
const OTHER_TEXT = new Set(
  `action active_days active_hours_end active_hours_start added_by_promo address alasan_batal approved_by arena_meja
  arrival_time asal_harga batal_disetujui_oleh bentrok_online bentuk cancel_reason category closing_denominations code
  color created_by customer_address customer_name customer_phone deposit_method description detail device_code device_name
  dp_alasan dp_disetujui_oleh dp_nasib dp_selesai_oleh email foto_lokal foto_url hpp_mode invoice_number item_name
  jalur_server jalur_thumb jenis jenis_item kolom_dasar kolom_tertunda kot_pencetak_pusat kot_pencetak_tablet label
  local_order_number local_path merek method modifiers nama name nik note notes option_name order_type password_hash
  payment_method payment_proof_image payment_source pelanggan_kode pelanggan_nama pembayaran pesanan_diwariskan phone
  pihak_nama pin_hash price_mode price_mode_snapshot printer_target program_name push_alasan qr_token qris_image_path
  qris_image_url qris_merchant_city qris_merchant_name qris_mode qris_nmid rak reason receipt_business_name receipt_footer
  receipt_instagram receipt_logo_bitmap_path receipt_logo_path receipt_npwp receipt_tagline receipt_template receipt_title
  receipt_website recurring_period reference_type role rounding_mode rounding_mode_snapshot satuan satuan_input satuan_jual
  security_answer_hash security_question server_order_number server_url setor_kepada settlement_type shift_id_asal
  sidik_sandi sku status status_denah struk_kode sumber table_number tagihan_jalur tagihan_kode tagihan_rahasia target_type
  tax_type tax_type_snapshot tier_basis transfer_account_name transfer_account_number transfer_bank_name type unit
  user_name value_type variant_name void_reason voided_by used_by`.split(/\s+/),
);

test('of each text that the server sends, it is known whether it is a time', async () => {
  await openTestDatabase();
  const sent = [...(await readTableColumns())].filter(
    ([table, columns]) => columns.has('synced_at') || ['denah_ornamen', 'laci_terbuka_pusat'].includes(table),
  );
  const texts = sent.flatMap(([, columns]) =>
    [...columns].filter(([name, { isText }]) => isText && !TIME_COLUMNS.has(name)),
  );
  const names = new Set(texts.map(([name]) => name).filter((name) => !/^id$|_id$/.test(name)));
  // A new one belongs here or, if it holds a moment or a day, into `db/time-columns`.
  expect([...names].toSorted()).toEqual([...OTHER_TEXT].toSorted());
});

test.each([
  ['orders', 'total', '25000.00', 25_000],
  ['loyalty_programs', 'points_per_rupiah', '0.0001', 0.0001],
  ['order_items', 'cancelled', true, 1],
  ['outlet', 'payment_cash', false, 0],
  ['orders', 'created_at', UTC, UTC],
  ['orders', 'created_at', '2026-12-29T18:30:00+07:00', UTC],
  ['orders', 'created_at', '2026-12-29 18:30:00+07', UTC],
  ['orders', 'created_at', '2026-12-29 11:30:00', UTC],
  ['orders', 'created_at', '2026-12-29T11:30', UTC],
  ['orders', 'updated_at', '2026-12-29T11:30:00.000001Z', '2026-12-29T11:30:00.001Z'],
  ['orders', 'updated_at', '2026-12-29T18:30:00.069000+0700', '2026-12-29T11:30:00.069Z'],
  ['laci_terbuka', 'opened_at', '2026-12-29T18:30:00+07:00', UTC],
  ['expenses', 'expense_date', '2026-12-29', '2026-12-29'],
  ['expenses', 'expense_date', '2026-12-29T00:00:00.000Z', '2026-12-29'],
  ['expenses', 'expense_date', '2026-12-28T17:00:00.000Z', '2026-12-29'],
  ['expenses', 'expense_date', '2026-12-29 00:00:00+07', '2026-12-29'],
  ['promotions', 'active_to', '2026-12-29T23:59:59Z', '2026-12-29'],
  ['vouchers', 'valid_to', '2026-12-30T06:59:59+07:00', '2026-12-29T23:59:59.000Z'],
  ['vouchers', 'valid_from', '2026-12-28T17:00:00.000Z', '2026-12-29T00:00:00.000Z'],
  ['attendances', 'clock_out', '', null],
  ['item_recipes', 'unit', '', ''],
  ['orders', 'notes', '2026-12-29 18:30:00', '2026-12-29 18:30:00'],
  ['customers', 'phone', '0812000', '0812000'],
  ['orders', 'created_at', 'kemarin', 'kemarin'],
])('%s.%s that comes as %j is %j', async (list, column, sent, here) => {
  await openTestDatabase();
  const row = { [column]: sent };
  spellAsHere(await readTableColumns(), { [list]: list === 'outlet' ? row : [row] });
  expect(row).toEqual({ [column]: here });
});

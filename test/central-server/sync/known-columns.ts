/** What tablets send, and no more: the server's own tables have no room for anything else. */
const COLUMNS = `
  orders: id local_order_number server_order_number shift_id outlet_id user_id order_type table_id
    reservation_id customer_name customer_phone customer_address price_level_id subtotal discount_amount
    discount_pct service_charge_amount tax_amount rounding_amount total payment_method cash_tendered
    change_amount deposit_amount void_reason voided_by voided_at status created_at updated_at
    payment_proof_image notes loyalty_discount_amount loyalty_member_id delivery_partner_id delivery_fee
    tip_amount waiter_id payment_method_id tax_type_snapshot tax_rate_snapshot service_charge_rate_snapshot
    price_mode_snapshot refunded_at owner_device_id push_gagal push_alasan struk_kode shift_id_asal
    customer_id asal_pusat batal_disetujui_oleh batal_disetujui_pada harga_terkunci rounding_mode_snapshot
    rounding_to_snapshot tagihan_tamu_id tagihan_kode tagihan_rahasia tagihan_jalur arena_sesi_id arena_meja
    pelanggan_kode pelanggan_nama dp_saldo asal_publik pembayaran jumlah_barang potongan_dilepas
  order_items: id order_id menu_item_id variant_id name unit_price quantity subtotal discount_amount notes
    status cancelled cancel_reason hpp_snapshot is_taxable is_service_charged ready_at variant_name
    added_by_promo teknisi_id satuan created_at jumlah_dibuat jumlah_diantar
  order_item_modifiers: id order_item_id modifier_id option_id option_name price
  order_item_components: id order_item_id child_item_id name quantity hpp_snapshot
  order_discounts: id order_id promotion_id voucher_id type value_type value amount approved_by
    order_item_id
  shifts: id outlet_id user_id name opened_at closed_at opening_cash closing_cash_expected
    closing_cash_actual cash_difference status notes closing_denominations kas_ditinggal setor_kepada
    pesanan_diwariskan
  cash_mutations: id shift_id type amount description created_at created_by jenis pihak_user_id pihak_nama
  refunds: id order_id outlet_id shift_id refund_at method amount tip_amount tax_amount delivery_fee
    service_charge_amount reason approved_by created_by cash_mutation_id created_at jenis saldo_amount items
  receivables: id outlet_id order_id member_id customer_name customer_phone amount paid_amount due_date
    status notes created_by created_at updated_at customer_id
  receivable_payments: id receivable_id shift_id cash_mutation_id amount method paid_at notes created_by
    created_at
  expenses: id outlet_id category_id shift_id cash_mutation_id description amount expense_date
    payment_source is_recurring recurring_period notes created_by created_at updated_at cancelled_at
    approved_by
  supplier_payments: id outlet_id supplier_id purchase_order_id shift_id cash_mutation_id amount method
    paid_at notes created_by created_at
  purchase_orders: id supplier_id purchase_date invoice_number notes total_amount created_at created_by
    paid_amount outlet_id dibatalkan_pada alasan_batal pernah_dikirim
  purchase_order_items: id purchase_order_id material_id quantity unit_cost total_cost
  stock_mutations: id material_id type quantity notes purchase_order_id created_at created_by reference_id
    reference_type outlet_id
  stock_transfers: id from_outlet_id to_outlet_id transfer_date notes total_value created_by created_at
  stock_transfer_items: id transfer_id material_id quantity unit_cost subtotal
  productions: id outlet_id output_material_id output_qty total_cost cost_per_unit production_date notes
    created_by created_at updated_at voided_at voided_by void_reason
  production_items: id production_id material_id quantity unit_cost subtotal qty_input satuan_input
  attendances: id outlet_id user_id work_date clock_in clock_out notes created_at updated_at
  customers: id outlet_id name phone address notes member_id is_active created_by created_at updated_at
    pelanggan_kode
  loyalty_members: id outlet_id name phone birth_date tier_id total_points last_transaction_at is_active
    joined_at nik total_spend visit_count pelanggan_kode
  loyalty_point_logs: id member_id order_id points_delta reason note created_at
  loyalty_birthday_claims: id member_id claim_year order_id claimed_at
  voucher_usages: id voucher_id order_id used_at used_by
  dining_reservations: id outlet_id table_id customer_name customer_phone party_size reservation_date
    arrival_time grace_period_minutes notes deposit_amount deposit_method status created_at updated_at
    created_by jenis dari_tablet customer_id price_level_id order_id deposit_paid_at tax_type_snapshot
    tax_rate_snapshot service_charge_rate_snapshot price_mode_snapshot rounding_mode_snapshot
    rounding_to_snapshot subtotal_dipesan service_dipesan pajak_dipesan pembulatan_dipesan total_dipesan
    dp_nasib dp_selesai_pada dp_selesai_oleh dp_disetujui_oleh dp_alasan pelanggan_kode
  reservasi_barang: id reservation_id urutan menu_item_id variant_id item_name variant_name unit_price
    quantity notes is_taxable is_service_charged modifiers created_at satuan
  audit_log: id category action user_id user_name target_id target_type detail created_at shift_id
    device_code approved_by amount_before amount_after
  menu_categories: id name sort_order is_active printer_target
  menu_items: id category_id name description base_price hpp is_available is_active sort_order is_taxable
    is_service_charged kitchen_id is_bundle hpp_mode sku jenis_item merek rak jual_pecahan satuan_jual
    modifier_ids bundle_items
  modifiers: id name is_required min_select max_select is_active
  modifier_options: id modifier_id name price is_active sort_order hpp hpp_mode
  item_variants: id item_id name price is_active hpp_delta
  price_levels: id name description is_default sort_order outlet_id is_active khusus_member
  price_level_prices: id level_id item_id price
  promotions: id name type value_type value buy_qty get_qty get_item_id get_discount_pct category_id item_id
    active_from active_to active_hours_start active_hours_end active_days is_active
  vouchers: id code promotion_id max_uses used_count valid_from valid_to is_active
  inventory_materials: id name unit cost min_stock is_active category_id harga_efektif asal_harga
    dikenal_pusat
  kitchens: id outlet_id name is_active sort_order created_at
  loyalty_programs: id outlet_id program_name points_per_rupiah inactivity_months is_active created_at
    updated_at tier_basis
  loyalty_tiers: id outlet_id tier_order name color min_points discount_pct discount_cap
    birthday_discount_pct birthday_discount_cap birthday_window_days created_at updated_at min_spend
    min_visits
  suppliers: id name address phone email notes is_active
  payment_methods: id outlet_id name settlement_type is_active sort_order created_at
  cash_denominations: id value is_active sort_order
  delivery_partners: id outlet_id name phone commission_pct is_active notes created_at updated_at
    price_level_id payment_method_id
  expense_categories: id outlet_id name is_active created_at updated_at
  material_units: id name description is_active created_at updated_at
  material_categories: id name is_active created_at updated_at
  item_recipes: id item_id material_id quantity unit outlet_id created_at updated_at qty_input satuan_input
  users: id name email password_hash pin_hash role is_active created_at updated_at security_question
    security_answer_hash credentials_updated_at dikenal_pusat sidik_sandi pin_versi
  user_permissions: user_id can_discount_item can_discount_order can_discount_bypass_approval
    can_change_price can_cancel_order can_void_order can_refund can_reprint can_close_shift
    can_view_sales_report can_view_profit_report can_export_csv can_add_edit_menu can_delete_menu
    can_access_outlet_settings can_manage_staff can_input_stock_mutation can_input_purchase
    can_delete_local_data can_manage_promo can_view_audit_log can_take_order can_settle_payment
    can_view_own_tips can_pay_supplier id
`;

/** Of an outlet, what tablets may have set up before they were connected. */
const OUTLET_SETTINGS = `
  name address phone tax_type tax_rate service_charge_rate price_mode rounding_mode rounding_to payment_cash
  payment_qris payment_edc payment_transfer payment_credit fitur_barcode cetak_label qris_merchant_name
  qris_mode qris_nmid qris_merchant_city transfer_bank_name transfer_account_number transfer_account_name
  receipt_template receipt_business_name receipt_tagline receipt_instagram receipt_website receipt_npwp
  receipt_title receipt_footer receipt_logo_enabled receipt_show_service receipt_show_tax
  receipt_show_rounding receipt_show_cashier receipt_show_table receipt_show_order_number
`;

/** Lists inside a row, and what their entries have. */
const ENTRIES: Readonly<Record<string, readonly string[]>> = {
  pembayaran: [
    'id',
    'urutan',
    'metode',
    'payment_method_id',
    'jumlah',
    'diterima',
    'kembalian',
    'bagian_ke',
    'bagian_dari',
  ],
  bundle_items: ['child_item_id', 'quantity', 'sort_order'],
  items: ['id', 'order_item_id', 'quantity'],
};

/** Every row has them beside its own. */
const OF_ALL = ['is_dirty', 'synced_at', 'versi_lokal'];

const KNOWN: ReadonlyMap<string, ReadonlySet<string>> = new Map(
  COLUMNS.trim()
    .split(/\n {2}(?=\w)/)
    .map((entry) => entry.split(/:?\s+/))
    .map(([table, ...columns]) => [table!, new Set([...columns, ...OF_ALL])]),
);

export function isKnownTable(table: string): boolean {
  return KNOWN.has(table);
}

export function isKnownColumn(table: string, column: string): boolean {
  return KNOWN.get(table)?.has(column) ?? false;
}

const KNOWN_SETTINGS: ReadonlySet<string> = new Set(OUTLET_SETTINGS.trim().split(/\s+/));

export const isKnownSetting = (column: string) => KNOWN_SETTINGS.has(column);

/** What the entries of this list have that no server knows. */
export function unknownInEntries(column: string, value: unknown): string[] {
  const known = ENTRIES[column];
  if (!known || !Array.isArray(value)) return [];
  return value.flatMap((entry: object) => Object.keys(entry).filter((name) => !known.includes(name)));
}

// Written by `npm run rows` from the migrations. Change those, not this file.
import type { CashDirection } from '@/lib/cash/cash-kinds';
import type { DepositFate, ReservationKind, ReservationStatus } from '@/lib/floor/reservation';
import type { TableStatus } from '@/lib/floor/table-status';
import type { ItemKind } from '@/lib/menu/item-kind';
import type { DebtPaymentMethod } from '@/lib/money/debt-payment';
import type { PriceMode, RoundingMode, TaxType } from '@/lib/money/order-totals';
import type { PaymentKind, PaymentMethod, SettlementType } from '@/lib/money/payment-methods';
import type { SplitPartKind } from '@/lib/money/split-payment';
import type { OrderItemStatus, OrderStatus, OrderType } from '@/lib/order/order-values';
import type { PromotionType } from '@/lib/order/promotion-type';
import type { Approval } from '@/lib/people/approval';
import type { Role } from '@/lib/people/hak-akses';
import type { TierBasis } from '@/lib/people/loyalty-rules';
import type {
  CategoryPrinter,
  KitchenDestination,
  LabelLanguage,
  PrinterRole,
} from '@/lib/printer-roles';
import type { StockMovementType } from '@/lib/stock/movement-type';

/**
 * Row types by SQL table name. They are gone at run time, so a row that was read isn't checked
 * against them, nor is a literal union such as a status. Where a type allows null, `= NULL` is
 * never true in SQL: use IS or COALESCE, as OWN_ACCOUNT does. Flags are numbers, for SQLite has no
 * boolean type of its own.
 */
export interface Tables {
  /**
   * The value is text. isReplacedPayment builds a key from DECIDED_PAYMENT_KEY and an order id,
   * 'pembayaran_diputuskan:a1' for order 'a1', and reads `code` out of the value with `->>`. What
   * is stored under such a key must therefore be valid JSON, or the whole query fails. The table
   * has an `updated_at` but no entry in SENT_TABLES, so a change here announces nothing to the
   * push.
   */
  app_settings: {
    key: string;
    value: string;
    updated_at: string | null;
  };
  arena_kupon_lokal: {
    id: string;
    undian_id: string;
    nomor: string;
    urutan: number;
    order_id: string;
    /**
     * This table has no `is_dirty` and no entry in SENT_TABLES; a row's progress is held in this
     * status instead.
     */
    status: 'baru' | 'terkirim' | 'ditolak';
    pesan: string | null;
    dicetak: number;
    dibuat_pada: string;
  };
  arena_kupon_urutan: {
    undian_id: string;
    urutan: number;
  };
  attendances: {
    id: string;
    outlet_id: string;
    user_id: string;
    work_date: string;
    clock_in: string;
    /**
     * Null is allowed here but not in `clock_in`: a row can exist before its end is known, so a
     * duration has to deal with null first.
     */
    clock_out: string | null;
    notes: string | null;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    /**
     * The tables with this flag are exactly those that SENT_TABLES names. A change to a row that
     * the server should hear of has to set it to 1; in the tables that have no `updated_at` it is
     * the one column that tells the push.
     */
    is_dirty: number;
    /**
     * Stands beside `synced_at` and `is_dirty` in every table that is sent and in no other.
     * SENT_TABLES doesn't list it, so a new value here alone isn't what tells the push of a
     * change.
     */
    versi_lokal: number;
  };
  /**
   * Sent, but without `updated_at`: isGivenUpAsItStands reads that column and can't be used on
   * this table, while isGivenUp can.
   */
  audit_log: {
    id: string;
    category: string;
    action: string;
    user_id: string | null;
    /**
     * The name is held beside the id, so an entry can be shown without a join to `users`; both may
     * be null.
     */
    user_name: string | null;
    target_id: string | null;
    target_type: string | null;
    detail: string | null;
    created_at: string;
    shift_id: string | null;
    device_code: string | null;
    approved_by: Approval | null;
    amount_before: number | null;
    amount_after: number | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  backup_log: {
    id: string;
    file_name: string;
    file_path: string;
    file_size_bytes: number | null;
    created_at: string;
    status: string;
    direktori: string | null;
  };
  /**
   * A row is named by table and id together, as in `tolakan_baris` and `usulan_tertunda`. A lookup
   * by `baris_id` alone could hit a row of another table.
   */
  baris_pusat: {
    tabel: string;
    baris_id: string;
    isi: string;
    ubahan: string;
    terkirim: string;
  };
  cash_denominations: {
    id: string;
    value: number;
    is_active: number;
    sort_order: number;
    is_dirty: number;
    synced_at: string | null;
    versi_lokal: number;
  };
  /**
   * `expenses`, `receivable_payments`, `refunds` and `supplier_payments` point here with their
   * `cash_mutation_id`. The link is held on their side, and this row has no id of its cause: to
   * find it, those four tables have to be searched. Removing a row here would leave their ids
   * pointing at nothing.
   */
  cash_mutations: {
    id: string;
    shift_id: string | null;
    /**
     * CashDirection is checked by the compiler; `jenis` below is free text or null, so code that
     * chooses by `jenis` needs a branch for values it doesn't know.
     */
    type: CashDirection;
    amount: number;
    description: string | null;
    created_at: string | null;
    created_by: string | null;
    synced_at: string | null;
    is_dirty: number;
    jenis: string | null;
    pihak_user_id: string | null;
    pihak_nama: string | null;
    versi_lokal: number;
  };
  category_label_map: {
    category_id: string;
    pakai: number;
  };
  /**
   * A category's printer is named in two places: here as a CategoryPrinter, and in
   * `menu_categories.printer_target` as plain text. The compiler doesn't hold one against the
   * other. A category without a row here drops out of an inner join.
   */
  category_printer_map: {
    category_id: string;
    printer_type: CategoryPrinter;
  };
  customers: {
    id: string;
    outlet_id: string;
    name: string;
    phone: string | null;
    address: string | null;
    notes: string | null;
    member_id: string | null;
    is_active: number;
    created_by: string | null;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
    /**
     * The same column is found in `dining_reservations`, `loyalty_members` and `orders`, and may
     * be null in all four. Two nulls don't match in a join with `=`, so rows without a code aren't
     * taken for the same person.
     */
    pelanggan_kode: string | null;
  };
  delivery_partners: {
    id: string;
    outlet_id: string;
    name: string;
    phone: string | null;
    commission_pct: number;
    is_active: number;
    notes: string | null;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    price_level_id: string | null;
    payment_method_id: string | null;
    versi_lokal: number;
  };
  denah_ornamen: {
    id: string;
    outlet_id: string | null;
    room_id: string;
    jenis: string;
    label: string;
    pos_x: number;
    pos_y: number;
    lebar: number;
    tinggi: number;
    rotasi: number;
    urutan: number;
  };
  /**
   * The date and the time of arrival are two text columns, neither of them null; to order
   * reservations by arrival both are needed, the date first.
   */
  dining_reservations: {
    id: string;
    outlet_id: string | null;
    table_id: string | null;
    customer_name: string;
    customer_phone: string | null;
    party_size: number;
    reservation_date: string;
    arrival_time: string;
    grace_period_minutes: number;
    notes: string | null;
    deposit_amount: number;
    deposit_method: DebtPaymentMethod | null;
    status: ReservationStatus;
    created_at: string | null;
    updated_at: string | null;
    created_by: string | null;
    synced_at: string | null;
    is_dirty: number;
    jenis: ReservationKind;
    dari_tablet: number;
    customer_id: string | null;
    price_level_id: string | null;
    /**
     * `orders.reservation_id` points the other way. Both columns may be null and nothing in the
     * types keeps them in step, so code that links or unlinks the two has to write both sides,
     * best in one transaction.
     */
    order_id: string | null;
    deposit_paid_at: string | null;
    /**
     * The six `_snapshot` columns have the names of settings in `outlets`, from `tax_type` to
     * `rounding_to`, and `orders` has the same six. In `outlets` none of them may be null, here
     * all may: a calculation has to decide what to do for a row that carries none.
     */
    tax_type_snapshot: TaxType | null;
    tax_rate_snapshot: number | null;
    service_charge_rate_snapshot: number | null;
    price_mode_snapshot: PriceMode | null;
    rounding_mode_snapshot: RoundingMode | null;
    rounding_to_snapshot: number | null;
    subtotal_dipesan: number;
    service_dipesan: number;
    pajak_dipesan: number;
    pembulatan_dipesan: number;
    total_dipesan: number;
    /**
     * Null is a state of its own here, apart from every DepositFate, so a choice by fate needs a
     * branch for it. The time, the person, the approval and the reason below may be null as well.
     */
    dp_nasib: DepositFate | null;
    dp_selesai_pada: string | null;
    dp_selesai_oleh: string | null;
    dp_disetujui_oleh: Approval | null;
    dp_alasan: string | null;
    versi_lokal: number;
    pelanggan_kode: string | null;
    sumber: string;
    lama_makan_menit: number | null;
    batas_batal_jam: number | null;
    dp_minta_kembali: number;
    ubah_jadwal_kali: number;
    bentrok_online: string | null;
  };
  dining_rooms: {
    id: string;
    outlet_id: string | null;
    name: string;
    sort_order: number;
    is_active: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
    denah_lebar: number;
    denah_tinggi: number;
    denah_versi: number;
  };
  /**
   * Has no `updated_at`. Whoever moves a table on the plan or changes its status has to set
   * `is_dirty`, or nothing in the row tells the push.
   */
  dining_tables: {
    id: string;
    room_id: string | null;
    table_number: string;
    capacity: number;
    status: TableStatus;
    /**
     * `orders.table_id` points the other way. Freeing a table means clearing this column; the
     * order keeps its own `table_id` unless that is written too.
     */
    current_order_id: string | null;
    qr_token: string | null;
    is_active: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
    pos_x: number | null;
    pos_y: number | null;
    lebar: number;
    tinggi: number;
    bentuk: 'kotak' | 'bulat';
    rotasi: number;
    /**
     * Free text or null, unlike `status`, which is a TableStatus: one can't be assigned to the
     * other without a check.
     */
    status_denah: string | null;
  };
  expense_categories: {
    id: string;
    outlet_id: string;
    name: string;
    is_active: number;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  expenses: {
    id: string;
    outlet_id: string;
    category_id: string | null;
    shift_id: string | null;
    /**
     * Null is allowed whatever `payment_source` says, so an inner join to `cash_mutations` loses
     * the expenses that have no cash movement.
     */
    cash_mutation_id: string | null;
    description: string;
    amount: number;
    expense_date: string;
    payment_source: 'cash' | 'bank' | 'other';
    /**
     * This flag and `recurring_period` are two columns, and the types allow 1 together with null.
     * Code that changes one should write the other with it.
     */
    is_recurring: number;
    recurring_period: 'monthly' | null;
    notes: string | null;
    created_by: string | null;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    /**
     * A cancelled expense keeps its row and its amount, so a sum of expenses has to ask for
     * `cancelled_at IS NULL`.
     */
    cancelled_at: string | null;
    versi_lokal: number;
    approved_by: Approval | null;
    foto_lokal: string | null;
    foto_url: string | null;
    akun_kas_id: string | null;
  };
  /**
   * Takes no part in SENT_TABLES. It counts its own attempts in `percobaan`, so BATAS_TOLAK and
   * the conditions built on it don't apply to these rows.
   */
  gambar_antrian: {
    id: string;
    aksi: string;
    item_id: string;
    gambar_id: string;
    dibuat_pada: string;
    percobaan: number;
  };
  gambar_server: {
    jalur_server: string;
    jalur_lokal: string;
    ukuran: number;
    diunduh_pada: string | null;
  };
  hitungan_stok: {
    id: string;
    outlet_id: string;
    material_id: string;
    pada: string;
    oleh: string | null;
  };
  /**
   * Says nothing of how much is in stock: that is `outlet_stocks.quantity`, by material and
   * outlet. `min_stock` belongs to the material and so is the same for all outlets.
   */
  inventory_materials: {
    id: string;
    name: string;
    unit: string;
    cost: number;
    min_stock: number;
    is_active: number;
    synced_at: string | null;
    is_dirty: number;
    category_id: string | null;
    /**
     * May be null, while `cost` may not, and `outlet_stocks.cost` may be null too. In SQL a sum or
     * product with null is null, so the order in which these prices stand in for one another has
     * to be written out with COALESCE.
     */
    harga_efektif: number | null;
    asal_harga: string | null;
    dikenal_pusat: number;
    versi_lokal: number;
  };
  /**
   * An order can have a 'deduct' and a 'reversal', so a search by `order_id` alone may find more
   * than one row; ask for `kind` too. There is an `updated_at` but no `is_dirty`: progress is held
   * in `status`, `attempts` and `last_error`, and the push isn't told.
   */
  inventory_postings: {
    id: string;
    order_id: string;
    outlet_id: string;
    kind: 'deduct' | 'reversal';
    status: 'pending' | 'done' | 'failed';
    attempts: number;
    last_error: string | null;
    created_at: string;
    updated_at: string;
  };
  /**
   * This table is sent but has no `id`. isGivenUp looks at `id` unless it gets another key, and
   * SQLite refuses a query that names a missing column, so its default doesn't work here. A row is
   * told apart by item and modifier together, and one of the two alone may stand for many rows.
   */
  item_modifiers: {
    item_id: string;
    modifier_id: string;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  item_recipes: {
    id: string;
    item_id: string;
    material_id: string;
    quantity: number;
    unit: string;
    outlet_id: string;
    created_at: string;
    updated_at: string;
    synced_at: string | null;
    is_dirty: number;
    /**
     * What was typed may be missing, whereas `quantity` and `unit` are always there: calculate
     * with those. `production_items`, `resep_tambahan` and `resep_varian` hold the same two
     * nullable columns beside their own `quantity`.
     */
    qty_input: number | null;
    satuan_input: string | null;
    dicabut: number;
    versi_lokal: number;
  };
  item_variants: {
    id: string;
    item_id: string | null;
    name: string;
    price: number;
    is_active: number;
    synced_at: string | null;
    is_dirty: number;
    hpp_delta: number;
    versi_lokal: number;
  };
  /**
   * `isi` holds the row as text, with its table and id beside it. The decision, its time and its
   * person may all be null, so `keputusan IS NULL` finds the rows that nobody has decided on.
   */
  karantina_kosong: {
    id: string;
    outlet_id: string;
    kosong_ke_asal: number | null;
    kelompok: string;
    tabel: string;
    baris_id: string;
    urutan: number;
    isi: string;
    dibuat: string;
    keputusan: string | null;
    diputuskan_pada: string | null;
    diputuskan_oleh: string | null;
  };
  kitchens: {
    id: string;
    outlet_id: string | null;
    name: string;
    is_active: number;
    sort_order: number;
    created_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  kot_nota: {
    order_id: string;
    dibuat: string | null;
    meja: string | null;
    meja_sebelum: string | null;
  };
  /**
   * Has no `id`. An item that goes to two destinations needs two rows, so look up by
   * `order_item_id` and `tujuan` together; with the item alone, a note meant for one printer could
   * change that of another.
   */
  kot_tercetak: {
    order_item_id: string;
    tujuan: KitchenDestination;
    order_id: string;
    nama: string;
    qty: number;
    tanda: string;
    updated_at: string | null;
    dikirim: string | null;
    kiriman: string | null;
    dari_luar: number;
  };
  laci_terbuka_pusat: {
    id: string;
    outlet_id: string;
    device_id: string | null;
    opened_at: string;
    user_id: string | null;
    device_name: string | null;
  };
  /**
   * `order_id` may be null. isOfGivenUpOrder then finds no order and is false, so such a claim
   * doesn't wait for one.
   */
  loyalty_birthday_claims: {
    id: string;
    member_id: string;
    claim_year: number;
    order_id: string | null;
    claimed_at: string;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  loyalty_members: {
    id: string;
    outlet_id: string;
    name: string;
    phone: string;
    birth_date: string | null;
    tier_id: string | null;
    /**
     * A total kept in the member's row, while each change is also a row with `points_delta` in
     * `loyalty_point_logs`. Write both in one transaction, or a failure between them leaves a
     * total that its log doesn't explain.
     */
    total_points: number;
    last_transaction_at: string | null;
    is_active: number;
    joined_at: string;
    nik: string | null;
    total_spend: number;
    visit_count: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
    pelanggan_kode: string | null;
  };
  /**
   * The `order_id` is what isOfGivenUpOrder looks up: while the order is dirty and has 3 refusals,
   * its points wait with it. After 2 refusals, or once the order is no longer dirty, they don't.
   */
  loyalty_point_logs: {
    id: string;
    member_id: string;
    order_id: string | null;
    points_delta: number;
    reason: string;
    note: string | null;
    created_at: string;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  loyalty_programs: {
    id: string;
    outlet_id: string;
    program_name: string;
    points_per_rupiah: number;
    inactivity_months: number;
    is_active: number;
    created_at: string;
    updated_at: string;
    tier_basis: TierBasis;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * The thresholds `min_points`, `min_spend` and `min_visits` face three figures in
   * `loyalty_members`: `total_points`, `total_spend` and `visit_count`. The `tier_basis` stands in
   * `loyalty_programs`, so a tier's row alone doesn't tell which of them counts.
   */
  loyalty_tiers: {
    id: string;
    outlet_id: string;
    tier_order: number;
    name: string;
    color: string;
    min_points: number;
    discount_pct: number;
    discount_cap: number;
    birthday_discount_pct: number;
    birthday_discount_cap: number;
    birthday_window_days: number;
    created_at: string;
    updated_at: string;
    min_spend: number;
    min_visits: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  material_categories: {
    id: string;
    name: string;
    is_active: number;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  material_units: {
    id: string;
    name: string;
    description: string | null;
    is_active: number;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  meja_lama: {
    order_id: string;
    table_id: string;
    pada: string | null;
  };
  menu_categories: {
    id: string;
    name: string;
    sort_order: number;
    is_active: number;
    printer_target: string;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * All four paths and addresses may be null, so a row doesn't prove that there is a picture to
   * show: check the one that is needed. `item_id` may be null as well.
   */
  menu_images: {
    id: string;
    item_id: string | null;
    local_path: string | null;
    server_url: string | null;
    sort_order: number;
    is_primary: number;
    jalur_server: string | null;
    jalur_thumb: string | null;
    is_dirty: number;
    synced_at: string | null;
    percobaan_kirim: number;
    versi_lokal: number;
  };
  /**
   * Both ids name rows of `menu_items`, so a query that shows the bundle and its parts has to join
   * that table twice, under two aliases.
   */
  menu_item_components: {
    id: string;
    parent_item_id: string;
    child_item_id: string;
    quantity: number;
    sort_order: number;
    created_at: string;
    updated_at: string;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  menu_items: {
    id: string;
    category_id: string | null;
    name: string;
    description: string | null;
    base_price: number;
    hpp: number;
    is_available: number;
    is_active: number;
    sort_order: number;
    synced_at: string | null;
    is_dirty: number;
    is_taxable: number;
    is_service_charged: number;
    kitchen_id: string | null;
    is_bundle: number;
    /**
     * `modifier_options` has the same pair of `hpp` and `hpp_mode`. The amount is never null,
     * whichever mode is set, so the mode has to be read to know where the amount comes from.
     */
    hpp_mode: 'manual' | 'resep';
    sku: string | null;
    jenis_item: ItemKind | null;
    merek: string | null;
    rak: string | null;
    versi_lokal: number;
    jual_pecahan: number;
    satuan_jual: string | null;
  };
  modifier_options: {
    id: string;
    modifier_id: string | null;
    name: string;
    price: number;
    is_active: number;
    sort_order: number;
    synced_at: string | null;
    is_dirty: number;
    hpp: number;
    hpp_mode: 'manual' | 'resep';
    versi_lokal: number;
  };
  modifiers: {
    id: string;
    name: string;
    is_required: number;
    min_select: number;
    max_select: number;
    is_active: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * That a row exists is already an answer: isUnheardPayment takes it to mean that the server
   * still holds the order for an unpaid bill, though it is settled and dirty here. Leaving a row
   * behind after the server has taken the payment does no harm there once the order's `is_dirty`
   * is 0, as both are asked for.
   */
  nota_pusat: {
    order_id: string;
    isi: string;
    ubahan: string;
  };
  nota_tamu_lain: {
    order_id: string;
    reservation_id: string;
  };
  order_discounts: {
    id: string;
    order_id: string | null;
    promotion_id: string | null;
    voucher_id: string | null;
    type: 'discount_item' | 'discount_order' | 'voucher';
    /**
     * `value` can't be read without this: the same number is a percentage or an amount of money.
     * `amount` is stored beside it, so a later look at the order needn't work the discount out
     * again.
     */
    value_type: 'percent' | 'nominal';
    value: number;
    amount: number;
    approved_by: Approval | null;
    is_dirty: number;
    synced_at: string | null;
    order_item_id: string | null;
    versi_lokal: number;
  };
  order_item_components: {
    id: string;
    order_item_id: string;
    child_item_id: string | null;
    name: string;
    quantity: number;
    hpp_snapshot: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * Name and price are held here, and `option_id` may be null: an old order can be shown without
   * the option, and an inner join to `modifier_options` could lose lines.
   */
  order_item_modifiers: {
    id: string;
    order_item_id: string | null;
    modifier_id: string | null;
    option_id: string | null;
    option_name: string;
    price: number;
    is_dirty: number;
    synced_at: string | null;
    versi_lokal: number;
  };
  /**
   * Carries its own name, price and tax flags, so an order can be read and summed without
   * `menu_items`, whose row may have changed since. `menu_item_id` may be null, so join the menu
   * with LEFT JOIN.
   */
  order_items: {
    id: string;
    order_id: string | null;
    menu_item_id: string | null;
    variant_id: string | null;
    name: string;
    unit_price: number;
    quantity: number;
    subtotal: number;
    discount_amount: number;
    notes: string | null;
    status: OrderItemStatus;
    /**
     * A flag apart from `status`: the types don't stop one from saying something else than the
     * other, so code that cancels an item should look to both.
     */
    cancelled: number;
    cancel_reason: string | null;
    hpp_snapshot: number | null;
    is_dirty: number;
    synced_at: string | null;
    is_taxable: number;
    is_service_charged: number;
    ready_at: string | null;
    variant_name: string | null;
    added_by_promo: string | null;
    teknisi_id: string | null;
    versi_lokal: number;
    satuan: string | null;
    created_at: string | null;
    jumlah_dibuat: number;
    jumlah_diantar: number;
  };
  /**
   * An order may have several rows, put in order by `urutan`, so joining them to `orders` and
   * summing `orders.total` counts that total once for each part. The table has no `is_dirty`: a
   * change to a part tells the push nothing, unless the order itself is marked.
   */
  order_payments: {
    id: string;
    order_id: string;
    urutan: number;
    /**
     * A SplitPartKind, whereas `orders.payment_method` is a PaymentMethod or null. They are two
     * types, so don't compare the columns without a mapping.
     */
    metode: SplitPartKind;
    payment_method_id: string | null;
    jumlah: number;
    diterima: number;
    kembalian: number;
    bagian_ke: number | null;
    bagian_dari: number | null;
    bukti: string | null;
    created_at: string | null;
  };
  orders: {
    id: string;
    /**
     * The local number is always there, the server's may be null. Code that has to name any order,
     * sent or not, can build on this one.
     */
    local_order_number: string;
    server_order_number: string | null;
    shift_id: string | null;
    outlet_id: string | null;
    user_id: string | null;
    order_type: OrderType;
    table_id: string | null;
    reservation_id: string | null;
    customer_name: string | null;
    customer_phone: string | null;
    customer_address: string | null;
    price_level_id: string | null;
    subtotal: number;
    discount_amount: number;
    discount_pct: number;
    service_charge_amount: number;
    tax_amount: number;
    rounding_amount: number;
    total: number;
    payment_method: PaymentMethod | null;
    cash_tendered: number | null;
    change_amount: number | null;
    deposit_amount: number;
    void_reason: string | null;
    voided_by: string | null;
    voided_at: string | null;
    status: OrderStatus;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    /**
     * Read by more than the push: isOfGivenUpOrder and isUnheardPayment both demand 1. Clearing it
     * lets the rows that waited for this order go ahead, so it must not happen before the server
     * has taken the order.
     */
    is_dirty: number;
    payment_proof_image: string | null;
    notes: string | null;
    loyalty_discount_amount: number;
    loyalty_member_id: string | null;
    delivery_partner_id: string | null;
    delivery_fee: number;
    tip_amount: number;
    waiter_id: string | null;
    payment_method_id: string | null;
    tax_type_snapshot: TaxType | null;
    tax_rate_snapshot: number | null;
    service_charge_rate_snapshot: number | null;
    price_mode_snapshot: PriceMode | null;
    refunded_at: string | null;
    owner_device_id: string | null;
    /**
     * Orders count their refusals here, not in `tolakan_baris`, so isGivenUp is of no use for
     * them. With 2 the order is still sent, with 3 IS_GIVEN_UP_ORDER holds. Queuing it again has
     * to bring the number below 3, or the order stays behind.
     */
    push_gagal: number;
    push_alasan: string | null;
    /**
     * isReplacedPayment compares this with the `code` that was decided on, using IS NOT, so null
     * is compared like a value: code 'B' against null counts as replaced, null against null
     * doesn't. Without a setting for the order the answer is false in any case.
     */
    struk_kode: string | null;
    shift_id_asal: string | null;
    versi_lokal: number;
    customer_id: string | null;
    asal_pusat: number | null;
    batal_disetujui_oleh: Approval | null;
    batal_disetujui_pada: string | null;
    harga_terkunci: number;
    rounding_mode_snapshot: RoundingMode | null;
    rounding_to_snapshot: number | null;
    tagihan_tamu_id: string | null;
    tagihan_kode: string | null;
    tagihan_rahasia: string | null;
    tagihan_jalur: string | null;
    arena_sesi_id: string | null;
    arena_meja: string | null;
    pelanggan_kode: string | null;
    pelanggan_nama: string | null;
    dp_saldo: number;
    asal_publik: number;
    pembayaran: string | null;
  };
  /**
   * Material and outlet together name a stock, and both may be null here; `material_id = ?` passes
   * over the rows without one.
   */
  outlet_stocks: {
    id: string;
    material_id: string | null;
    quantity: number;
    updated_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    /**
     * Null isn't zero: `quantity - last_synced_qty` is null in SQL for a stock that has no such
     * figure, and a comparison with that result drops the row.
     */
    last_synced_qty: number | null;
    outlet_id: string | null;
    cost: number | null;
    versi_lokal: number;
  };
  outlets: {
    id: string;
    name: string;
    address: string | null;
    phone: string | null;
    tax_type: TaxType;
    stok_offline_ketat: number;
    tax_rate: number;
    service_charge_rate: number;
    price_mode: PriceMode;
    rounding_mode: RoundingMode;
    rounding_to: number;
    /**
     * The ways to pay are switched here by outlet, and the rows of `payment_methods` have an
     * `is_active` of their own. Whoever turns one off has to look at both.
     */
    payment_cash: number;
    payment_qris: number;
    payment_edc: number;
    payment_transfer: number;
    qris_image_path: string | null;
    qris_merchant_name: string | null;
    qris_mode: 'static' | 'dynamic';
    qris_nmid: string | null;
    qris_merchant_city: string | null;
    transfer_bank_name: string | null;
    transfer_account_number: string | null;
    transfer_account_name: string | null;
    receipt_business_name: string | null;
    receipt_tagline: string | null;
    receipt_logo_path: string | null;
    receipt_logo_bitmap_path: string | null;
    receipt_logo_enabled: number;
    receipt_instagram: string | null;
    receipt_website: string | null;
    receipt_npwp: string | null;
    receipt_title: string;
    receipt_footer: string | null;
    receipt_show_service: number;
    receipt_show_tax: number;
    receipt_show_rounding: number;
    receipt_show_cashier: number;
    receipt_show_table: number;
    receipt_show_order_number: number;
    receipt_template: string;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    payment_credit: number;
    is_active: number;
    kolom_tertunda: string | null;
    qris_image_url: string | null;
    kasir_kelola_reservasi: number;
    batal_wajib_atasan: number;
    tolak_stok_kurang: number;
    fitur_barcode: number;
    waris_wajib_atasan: number;
    kot_pencetak_pusat: string | null;
    kot_pencetak_tablet: string | null;
    hitung_buta: number;
    riwayat_per_shift: number;
    cetak_label: number;
    versi_lokal: number;
    kolom_dasar: string | null;
    bon_wajib_pemilik: number;
    notif_pesanan_masuk: number;
    notif_transaksi_owner: number;
    tagih_hanya_dibuat: number;
    laci_buka_otomatis: number;
    laci_manual_wajib_pin: number;
  };
  payment_methods: {
    id: string;
    outlet_id: string | null;
    name: string;
    settlement_type: SettlementType;
    is_active: number;
    sort_order: number;
    created_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  potongan_dilepas: {
    order_id: string;
    discount_id: string;
    dicatat_pada: string;
  };
  /**
   * An item has a price at a level only if there is a row for both. With a LEFT JOIN the price is
   * null otherwise, while `menu_items.base_price` can't be null.
   */
  price_level_prices: {
    id: string;
    level_id: string | null;
    item_id: string | null;
    price: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  price_levels: {
    id: string;
    name: string;
    description: string | null;
    is_default: number;
    sort_order: number;
    synced_at: string | null;
    is_dirty: number;
    outlet_id: string | null;
    is_active: number;
    versi_lokal: number;
    khusus_member: number;
  };
  /**
   * Has no `id`: a printer is found by its PrinterRole. The table isn't sent either, so the setup
   * isn't among what the push tells the server. The `label_` columns may all be null and need a
   * fallback before a label is laid out.
   */
  printer_configs: {
    type: PrinterRole;
    device_id: string;
    device_name: string | null;
    width_mm: number;
    enable_auto_cut: number;
    chunk_send: number;
    created_at: string | null;
    updated_at: string | null;
    label_bahasa: LabelLanguage | null;
    label_lebar_mm: number | null;
    label_tinggi_mm: number | null;
    label_celah_mm: number | null;
    label_dpi: number | null;
  };
  production_items: {
    id: string;
    production_id: string;
    material_id: string;
    quantity: number;
    unit_cost: number;
    subtotal: number;
    synced_at: string | null;
    is_dirty: number;
    qty_input: number | null;
    satuan_input: string | null;
    versi_lokal: number;
  };
  productions: {
    id: string;
    outlet_id: string;
    output_material_id: string;
    output_qty: number;
    total_cost: number;
    /**
     * Stored beside `total_cost` and `output_qty`, so a change to one of those doesn't reach it by
     * itself. When working it out anew, mind an output of zero: SQLite answers null to a division
     * by zero, and this column can't take null.
     */
    cost_per_unit: number;
    production_date: string;
    notes: string | null;
    created_by: string | null;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    voided_at: string | null;
    voided_by: string | null;
    void_reason: string | null;
    versi_lokal: number;
  };
  promotions: {
    id: string;
    name: string;
    type: PromotionType;
    value_type: 'percent' | 'nominal';
    value: number;
    buy_qty: number;
    get_qty: number;
    get_item_id: string | null;
    get_discount_pct: number | null;
    category_id: string | null;
    item_id: string | null;
    /**
     * These limits may be null. A plain `active_from <= ?` is then neither true nor false and
     * drops the promotion, so a promotion without a limit needs an `IS NULL` of its own. The same
     * holds for `valid_from` and `valid_to` in `vouchers`.
     */
    active_from: string | null;
    active_to: string | null;
    active_hours_start: string | null;
    active_hours_end: string | null;
    active_days: string | null;
    is_active: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  purchase_order_items: {
    id: string;
    purchase_order_id: string | null;
    material_id: string | null;
    quantity: number;
    unit_cost: number;
    total_cost: number;
    is_dirty: number;
    synced_at: string | null;
    versi_lokal: number;
  };
  /**
   * `paid_amount` is a figure of this row, while `supplier_payments` holds the payments one by one
   * with a `purchase_order_id` that may be null. Recording a payment for an order has to touch
   * both in one transaction.
   */
  purchase_orders: {
    id: string;
    supplier_id: string | null;
    purchase_date: string;
    invoice_number: string | null;
    notes: string | null;
    total_amount: number;
    created_at: string | null;
    created_by: string | null;
    synced_at: string | null;
    is_dirty: number;
    paid_amount: number;
    outlet_id: string | null;
    dibatalkan_pada: string | null;
    alasan_batal: string | null;
    pernah_dikirim: number;
    versi_lokal: number;
  };
  receivable_payments: {
    id: string;
    receivable_id: string;
    shift_id: string | null;
    cash_mutation_id: string | null;
    amount: number;
    method: DebtPaymentMethod;
    paid_at: string;
    notes: string | null;
    created_by: string | null;
    created_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * What is owed isn't stored: with an `amount` of 50000 and a `paid_amount` of 20000, 30000 are
   * still open. `status` is a column of its own and doesn't follow from the sums, so the payment
   * that covers the rest has to set it to 'settled' as well.
   */
  receivables: {
    id: string;
    outlet_id: string;
    order_id: string | null;
    member_id: string | null;
    customer_name: string;
    customer_phone: string | null;
    amount: number;
    paid_amount: number;
    due_date: string | null;
    status: 'open' | 'settled';
    notes: string | null;
    created_by: string | null;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    customer_id: string | null;
    versi_lokal: number;
  };
  refund_items: {
    id: string;
    refund_id: string;
    order_item_id: string;
    quantity: number;
    amount: number;
    created_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * isOfOwnPayment reads `is_dirty` and `order_id`. A refund that is still dirty counts as giving
   * back money taken here, whatever the order says. One with `is_dirty` 0 doesn't count if its
   * order is settled, dirty and in `nota_pusat`.
   */
  refunds: {
    id: string;
    order_id: string;
    outlet_id: string;
    shift_id: string | null;
    refund_at: string;
    method: PaymentKind;
    amount: number;
    tip_amount: number;
    tax_amount: number;
    delivery_fee: number;
    service_charge_amount: number;
    reason: string | null;
    approved_by: Approval | null;
    created_by: string | null;
    cash_mutation_id: string | null;
    created_at: string;
    synced_at: string | null;
    is_dirty: number;
    jenis: 'penuh' | 'sebagian';
    versi_lokal: number;
    saldo_amount: number;
  };
  resep_tambahan: {
    id: string;
    modifier_option_id: string;
    material_id: string;
    quantity: number;
    qty_input: number | null;
    satuan_input: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  resep_varian: {
    id: string;
    variant_id: string;
    item_id: string;
    material_id: string;
    quantity: number;
    unit: string;
    qty_input: number | null;
    satuan_input: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * The chosen modifiers are one text that is never null, not rows of their own as in
   * `order_item_modifiers`. Turning a reservation into an order has to take that text apart.
   */
  reservasi_barang: {
    id: string;
    reservation_id: string;
    urutan: number;
    menu_item_id: string;
    variant_id: string | null;
    item_name: string;
    variant_name: string | null;
    unit_price: number;
    quantity: number;
    notes: string | null;
    is_taxable: number;
    is_service_charged: number;
    modifiers: string;
    created_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
    satuan: string | null;
  };
  satuan_konversi: {
    id: string;
    material_id: string;
    nama: string;
    faktor: number;
    is_active: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * The closing figures and `closed_at` may be null, the opening ones not. Read a null
   * `cash_difference` as not counted rather than as 0, which would say that the drawer was right.
   */
  shifts: {
    id: string;
    outlet_id: string | null;
    user_id: string | null;
    name: string | null;
    opened_at: string;
    closed_at: string | null;
    opening_cash: number;
    closing_cash_expected: number | null;
    closing_cash_actual: number | null;
    cash_difference: number | null;
    status: 'open' | 'closed';
    notes: string | null;
    synced_at: string | null;
    is_dirty: number;
    closing_denominations: string | null;
    kas_ditinggal: number | null;
    setor_kepada: string | null;
    pesanan_diwariskan: string | null;
    versi_lokal: number;
  };
  stock_mutations: {
    id: string;
    material_id: string | null;
    type: StockMovementType;
    quantity: number;
    notes: string | null;
    purchase_order_id: string | null;
    created_at: string | null;
    created_by: string | null;
    synced_at: string | null;
    is_dirty: number;
    /**
     * Names a row only together with `reference_type`, which tells the kind of thing it belongs
     * to. Both may be null, and a purchase also has a column of its own, `purchase_order_id`.
     */
    reference_id: string | null;
    reference_type: string | null;
    outlet_id: string | null;
    versi_lokal: number;
  };
  stock_transfer_items: {
    id: string;
    transfer_id: string;
    material_id: string;
    quantity: number;
    unit_cost: number;
    subtotal: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * Both outlets are always set. The transfers of one outlet are those where either column names
   * it, so a filter on one column finds half of them: those sent or those received.
   */
  stock_transfers: {
    id: string;
    from_outlet_id: string;
    to_outlet_id: string;
    transfer_date: string;
    notes: string | null;
    total_value: number;
    created_by: string | null;
    created_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * Order, shift and cash movement may each be null, so a payment can stand without them: sums by
   * supplier shouldn't go through an inner join to `purchase_orders`.
   */
  supplier_payments: {
    id: string;
    outlet_id: string;
    supplier_id: string | null;
    purchase_order_id: string | null;
    shift_id: string | null;
    cash_mutation_id: string | null;
    amount: number;
    method: DebtPaymentMethod;
    paid_at: string;
    notes: string | null;
    created_by: string | null;
    created_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  suppliers: {
    id: string;
    name: string;
    address: string | null;
    phone: string | null;
    email: string | null;
    notes: string | null;
    is_active: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * Tells of whole runs, not of rows: which row was refused stands in `tolakan_baris`.
   * `finished_at` may be null, so the length of a run can't be taken for granted.
   */
  sync_log: {
    id: string;
    direction: string;
    status: 'success' | 'error' | 'rejected';
    records_pushed: number;
    records_pulled: number;
    error_message: string | null;
    started_at: string | null;
    finished_at: string | null;
    outlet_id: string | null;
  };
  tamu_duduk: {
    reservation_id: string;
    pada: string;
  };
  tarikan_datang: {
    nomor: number;
    tabel: string;
    baris: string | null;
    induk: string | null;
    isi: string;
  };
  /**
   * `unit` and `pesan` have the names and types of those in RejectedUnit. The count in `gagal` is
   * apart from the one in `tolakan_baris`, and no condition built on BATAS_TOLAK looks at this
   * table.
   */
  tarikan_tertunda: {
    unit: string;
    tabel: string;
    baris: string;
    pernyataan: string;
    pertama: string;
    terakhir: string;
    gagal: number;
    pesan: string;
  };
  teknisi: {
    id: string;
    name: string;
    phone: string | null;
    is_active: number;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * Holds the refusals of rows other than orders, by table name and row key. Both conditions need
   * `gagal` to be 3 or more, and a row that was never refused has no entry here, so EXISTS is
   * false for it. The name follows a FROM, so a reader whose query uses these conditions is noted
   * as looking into this table as well.
   */
  tolakan_baris: {
    tabel: string;
    baris_id: string;
    gagal: number;
    alasan: string | null;
    /**
     * isGivenUpAsItStands compares this with the row's `updated_at` as text, so both need the same
     * date format. Refused last on '2024-05-02' and changed on '2024-05-03', a row counts as
     * mended and may be sent again. A null `updated_at` becomes '', which is not above any text,
     * so that row stays given up.
     */
    terakhir: string;
  };
  /**
   * Sent, but its key is `user_id` and there is no `id`, so isGivenUp has to be called with
   * 'user_id' as its key. There is no `updated_at` either, which rules out isGivenUpAsItStands.
   */
  user_permissions: {
    user_id: string;
    can_discount_item: number;
    can_discount_order: number;
    can_discount_bypass_approval: number;
    can_change_price: number;
    can_cancel_order: number;
    can_void_order: number;
    can_refund: number;
    can_reprint: number;
    can_close_shift: number;
    can_view_sales_report: number;
    can_view_profit_report: number;
    can_export_csv: number;
    can_add_edit_menu: number;
    can_delete_menu: number;
    can_access_outlet_settings: number;
    can_manage_staff: number;
    can_input_stock_mutation: number;
    can_input_purchase: number;
    can_delete_local_data: number;
    can_manage_promo: number;
    can_view_audit_log: number;
    can_take_order: number;
    can_settle_payment: number;
    can_view_own_tips: number;
    can_pay_supplier: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
  /**
   * OWN_ACCOUNT decides by this table whether people work on the tablet: a row counts if
   * `updated_at` IS NOT `created_at` or its email isn't a built-in one. Two nulls are the same
   * there, null and a date aren't. A null email is read as '', so what it counts as depends on the
   * built-in list. After a change here rememberAccounts has to run, or the marker no longer fits
   * the accounts.
   */
  users: {
    id: string;
    name: string;
    email: string | null;
    password_hash: string | null;
    pin_hash: string | null;
    role: Role;
    is_active: number;
    created_at: string | null;
    updated_at: string | null;
    synced_at: string | null;
    is_dirty: number;
    security_question: string | null;
    security_answer_hash: string | null;
    credentials_updated_at: string | null;
    dikenal_pusat: number;
    sidik_sandi: string | null;
    versi_lokal: number;
    pin_versi: number;
  };
  /**
   * There are two states, waiting and refused, and no third for a proposal that was taken: the
   * type has no value for one.
   */
  usulan_tertunda: {
    tabel: string;
    baris_id: string;
    dikirim_pada: string | null;
    status: 'menunggu' | 'ditolak';
    catatan: string | null;
    diputus_pada: string | null;
  };
  voucher_usages: {
    id: string;
    voucher_id: string | null;
    order_id: string | null;
    used_at: string | null;
    used_by: string | null;
    is_dirty: number;
    synced_at: string | null;
    versi_lokal: number;
  };
  vouchers: {
    id: string;
    code: string;
    promotion_id: string | null;
    max_uses: number;
    /**
     * A count in the voucher's row, while `voucher_usages` has a row for each use that was noted.
     * Compare it with `max_uses` in the same transaction that raises it, or two orders at once
     * could both find the last use free.
     */
    used_count: number;
    valid_from: string | null;
    valid_to: string | null;
    is_active: number;
    synced_at: string | null;
    is_dirty: number;
    versi_lokal: number;
  };
}

/** What the central server hears of, and the columns that tell the next push of a change. */
export const SENT_TABLES: { readonly [Table in keyof Tables]?: readonly string[] } = {
  attendances: ['updated_at', 'is_dirty'],
  audit_log: ['is_dirty'],
  cash_denominations: ['is_dirty'],
  cash_mutations: ['is_dirty'],
  customers: ['updated_at', 'is_dirty'],
  delivery_partners: ['updated_at', 'is_dirty'],
  dining_reservations: ['updated_at', 'is_dirty'],
  dining_rooms: ['is_dirty'],
  dining_tables: ['is_dirty'],
  expense_categories: ['updated_at', 'is_dirty'],
  expenses: ['updated_at', 'is_dirty'],
  inventory_materials: ['is_dirty'],
  item_modifiers: ['is_dirty'],
  item_recipes: ['updated_at', 'is_dirty'],
  item_variants: ['is_dirty'],
  kitchens: ['is_dirty'],
  loyalty_birthday_claims: ['is_dirty'],
  loyalty_members: ['is_dirty'],
  loyalty_point_logs: ['is_dirty'],
  loyalty_programs: ['updated_at', 'is_dirty'],
  loyalty_tiers: ['updated_at', 'is_dirty'],
  material_categories: ['updated_at', 'is_dirty'],
  material_units: ['updated_at', 'is_dirty'],
  menu_categories: ['is_dirty'],
  menu_images: ['is_dirty'],
  menu_item_components: ['updated_at', 'is_dirty'],
  menu_items: ['is_dirty'],
  modifier_options: ['is_dirty'],
  modifiers: ['is_dirty'],
  order_discounts: ['is_dirty'],
  order_item_components: ['is_dirty'],
  order_item_modifiers: ['is_dirty'],
  order_items: ['is_dirty'],
  orders: ['updated_at', 'is_dirty'],
  outlet_stocks: ['updated_at', 'is_dirty'],
  outlets: ['updated_at', 'is_dirty'],
  payment_methods: ['is_dirty'],
  price_level_prices: ['is_dirty'],
  price_levels: ['is_dirty'],
  production_items: ['is_dirty'],
  productions: ['updated_at', 'is_dirty'],
  promotions: ['is_dirty'],
  purchase_order_items: ['is_dirty'],
  purchase_orders: ['is_dirty'],
  receivable_payments: ['is_dirty'],
  receivables: ['updated_at', 'is_dirty'],
  refund_items: ['is_dirty'],
  refunds: ['is_dirty'],
  resep_tambahan: ['is_dirty'],
  resep_varian: ['is_dirty'],
  reservasi_barang: ['is_dirty'],
  satuan_konversi: ['is_dirty'],
  shifts: ['is_dirty'],
  stock_mutations: ['is_dirty'],
  stock_transfer_items: ['is_dirty'],
  stock_transfers: ['is_dirty'],
  supplier_payments: ['is_dirty'],
  suppliers: ['is_dirty'],
  teknisi: ['updated_at', 'is_dirty'],
  user_permissions: ['is_dirty'],
  users: ['updated_at', 'is_dirty'],
  voucher_usages: ['is_dirty'],
  vouchers: ['is_dirty'],
};

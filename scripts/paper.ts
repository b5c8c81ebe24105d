import { writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { enqueueArenaCoupons } from '@/arena/coupons';
import { printCarWashTicket } from '@/arena/print-car-wash-ticket';
import { saveArenaConfig } from '@/arena/raffle-config';
import { query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import type { CarWashTicket } from '@/lib/arena/car-wash';
import { normaliseArenaConfig } from '@/lib/arena/raffle';
import type { CartLine, ChosenModifier } from '@/lib/order/cart-line';
import type { PrinterRole } from '@/lib/printer-roles';
import { nowIso } from '@/lib/time';
import { files } from '@/platform/files';
import { participantReceiptLines, type ParticipantReceipt } from '@/printing/coupon-lines';
import { pixelsToBitmapCommand } from '@/printing/logo-converter';
import { LABEL_SIZE_PRESETS, renderLabelProgram } from '@/printing/label-programs';
import { buildLabelUnit } from '@/printing/label-units';
import { deletePrinterConfig, savePrinterConfig, setCategoryLabel } from '@/printing/printer-configs';
import type { PaperWidth } from '@/printing/receipt-lines';
import { printStyledPages } from '@/printing/styled-pages';
import { printTestPage } from '@/printing/test-page';
import { queueKitchenPrint } from '@/services/kitchen/kitchen-print.service';
import { printTableMoveNotice } from '@/services/kitchen/table-notices';
import { cancelOrder } from '@/services/order/undo/cancel-void';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { saveOrder } from '@/services/order/pay/save-paid';
import { cetakTandaTerimaDp } from '@/services/printing/deposit-receipt';
import {
  cetakStrukNota,
  cetakTagihanNota,
  printShiftSummaryManual,
} from '@/services/printing/receipt-print.service';
import { cetakSlipQrTagihan } from '@/services/printing/slip-qr-tagihan.service';
import { openTestDatabase } from '#test/database';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { drawPaper } from '#test/printer/paper-picture';
import { drawSticker } from '#test/printer/sticker-picture';
import { cartOf, cashSale, openCounter } from '#test/sale';

const SERVER = import.meta.env.VITE_SERVER_ORIGIN as string;
const PAGE = '.cache/paper.html';

const VEHICLE: CarWashTicket = {
  unit: {
    id: 'a1b2c3d4',
    nomor: 12,
    plat: 'B1234KJT',
    jenis: 'suv',
    layanan: ['Cuci Mobil', 'Salon Interior', 'Semir Ban'],
    catatan: 'Baret di pintu kiri depan, spion kanan retak',
    status: 'antre',
    masuk_pada: nowIso(),
    kafe_menu: 0,
    lunas: false,
    order_id: '',
  },
  tagihan_kode: 'T-182',
  tagihan_rahasia: 'K7Q2M9',
};
const EVENT = { tanggal: '2026-12-26', jadwal_undi: '20.00' };
const RAFFLE = {
  aktif: true,
  usaha: 'Kopi Senja',
  undian: [
    {
      id: 'undian',
      nama: 'Turnamen Biliar Akhir Tahun',
      syarat_penonton: 'bebas',
      aturan_penonton: 'kelipatan',
      kelipatan_rp: 50_000,
      minimal_belanja: 50_000,
      ...EVENT,
    },
  ],
};
const PLAYER: ParticipantReceipt = {
  ...EVENT,
  usaha: 'Kopi Senja',
  turnamen: 'Turnamen Biliar Akhir Tahun',
  peserta: 'Hendra Gunawan',
  nomor_peserta: 7,
  nota_nomor: 'K1-20261224-0007',
  nota_total: 150_000,
  cara_bayar: 'qris',
  dibayar_pada: nowIso(),
  htm_nama: 'Kaos peserta',
  nomor_kupon: 'P-0007',
  hp: '081234567890',
  dicetak: 1,
};

/** Draws each kind of paper as the printers would, to be looked at in a browser. */
export default async function paper(): Promise<void> {
  const rows = [await printEverything(58), await printEverything(80), ...stickers()];
  const style = 'body{background:#999;font:16px sans-serif}div{display:flex;gap:24px;align-items:start}';
  writeFileSync(
    PAGE,
    `<!doctype html><meta charset="utf-8"><title>Paper</title><style>${style}</style>${rows.join('')}`,
  );
  console.info(`file://${resolve(PAGE)}`);
}

/** The same two portions on each kind of sticker: somebody has to tell them apart. */
function stickers(): string[] {
  const head = { nomor: 'K1-20261224-0007', tempat: 'Meja 5', pelanggan: 'Ratna', waktu: new Date() };
  const wishes = { pilihan: ['Less sugar', 'Less ice'], komponen: null, catatan: 'Tanpa kacang' };
  return (['tspl', 'zpl'] as const).flatMap((bahasa) =>
    LABEL_SIZE_PRESETS.map((preset) => {
      const drawn = ([203, 300] as const).flatMap((dpi) => {
        const ukuran = { ...preset, celahMm: 2, dpi };
        return ['Large', 'Regular'].map((size, index) => {
          const drink = { ...wishes, nama: `Es Kopi Susu Gula Aren (${size})` };
          const unit = buildLabelUnit(head, drink, index + 1, 2);
          const setup = { bahasa, lebarKertas: 58, potong: false, ukuran } as const;
          return drawSticker(renderLabelProgram([unit], setup), ukuran);
        });
      });
      const name = `${bahasa.toUpperCase()}, ${preset.lebarMm} × ${preset.tinggiMm} mm, 203 and 300 dpi`;
      return `<h2>${name}</h2><div>${drawn.join('')}</div>`;
    }),
  );
}

async function printEverything(width_mm: PaperWidth): Promise<string> {
  await openTestDatabase({ sample: true });
  const counter = await openCounter();
  const { outlet, seller: userId, shiftId } = counter;
  const printer = new FakePrinter();
  plugInPrinters({ printer });
  const asPrinter = (type: PrinterRole) =>
    savePrinterConfig({ type, device_id: 'printer', width_mm, chunk_send: 0, label_bahasa: 'escpos' });
  await asPrinter('kasir');
  await asPrinter('dapur');
  const drawn: string[] = [];
  const show = async (name: string, printing: Promise<unknown>) => {
    await printing;
    const { documents } = printer.paper;
    printer.received.length = 0;
    const papers = documents.map((document) => drawPaper(document, width_mm === 80 ? 48 : 32));
    drawn.push(`<section><h2>${name}</h2>${papers.join('<br>')}</section>`);
  };

  await dressOutlet();
  const lines = await dressed(await cartOf(2, 1, 1, 3));
  const { orderId } = await saveOrder(cashSale(counter, lines, { customerName: 'Ratna' }));
  await show('Receipt', cetakStrukNota(orderId));

  const [table, other] = await query<{ id: string }>('SELECT id FROM dining_tables ORDER BY table_number');
  const kept = cashSale(counter, lines, { customerName: 'Budi', orderType: 'dine_in', tableId: table!.id });
  const { orderId: bill } = await saveOrderOpen({ ...kept, deliveryPartnerId: null });
  await show('Kitchen, new', queueKitchenPrint(bill));
  await run(
    'UPDATE order_items SET quantity = quantity + 1, notes = NULL WHERE order_id = ? AND quantity < 3',
    [bill],
  );
  await show('Kitchen, changed', queueKitchenPrint(bill));
  await show('Kitchen, moved', printTableMoveNotice(bill, table!.id, other!.id));
  await run('UPDATE order_items SET jumlah_dibuat = quantity WHERE order_id = ?', [bill]);
  await show('Bill', cetakTagihanNota(bill, userId));
  await run(
    `UPDATE orders SET tagihan_tamu_id = 't', tagihan_kode = '182', tagihan_rahasia = 'rahasia',
     tagihan_jalur = '/gabung/t' WHERE id = ?`,
    [bill],
  );
  await show('Slip with QR', cetakSlipQrTagihan(bill, userId));

  await cancelOrder({ orderId: bill, userId, reason: 'Tamu pulang', approvedBy: null });
  await show('Kitchen, cancelled', queueKitchenPrint(bill));
  await show('Deposit', printDeposit());
  await show('Shift', printShiftSummaryManual(shiftId));
  await show('Test page', printTestPage('printer', width_mm));
  await show('Car wash', printCarWashTicket(VEHICLE, 'Kopi Senja', `${SERVER}/cuci/a1b2c3d4`, true));
  await saveArenaConfig(normaliseArenaConfig(RAFFLE), query);
  await show('Coupons', enqueueArenaCoupons(orderId));
  await show(
    "A player's receipt",
    printStyledPages((width) => [participantReceiptLines(PLAYER, width)]),
  );

  await deletePrinterConfig('dapur');
  await asPrinter('label');
  await run('UPDATE outlets SET cetak_label = 1');
  for (const { id } of await query<{ id: string }>('SELECT id FROM menu_categories')) {
    await setCategoryLabel(id, true);
  }
  const { orderId: sold } = await saveOrder(cashSale(counter, lines, { customerName: 'Sari' }));
  await show('Stickers', queueKitchenPrint(sold));
  return `<div>${drawn.join('')}</div>`;

  async function printDeposit(): Promise<void> {
    const reservation_id = 'a1b2c3d4';
    await runBatch([
      insertRow('dining_reservations', {
        id: reservation_id,
        outlet_id: outlet.id,
        customer_name: 'Budi',
        jenis: 'pesanan',
        reservation_date: '2026-12-24',
        arrival_time: '17:00',
        total_dipesan: 150_000,
        deposit_amount: 50_000,
        deposit_method: 'cash',
        created_by: userId,
        created_at: nowIso(),
      }),
      insertRow('reservasi_barang', {
        id: 'b',
        reservation_id,
        menu_item_id: 'x',
        item_name: 'Kue',
        variant_name: 'Besar',
        unit_price: 75_000,
        quantity: 2,
        modifiers: '[{"option_name":"Lilin"}]',
      }),
    ]);
    await cetakTandaTerimaDp(reservation_id, userId);
  }
}

/** With all that may stand above the dishes. */
async function dressOutlet(): Promise<void> {
  files.read = async () => new Blob([btoa(String.fromCharCode(...cup()))]);
  await run(
    `UPDATE outlets SET receipt_logo_enabled = 1, receipt_logo_bitmap_path = 'logo', receipt_tagline = 'Kopi & masakan rumah',
     receipt_instagram = '@kopisenja', receipt_website = 'kopisenja.id', receipt_npwp = '01.234.567.8-901.000',
     address = 'Jl. Kemang Raya No. 12, Jakarta Selatan', phone = '0812-3456-7890', tax_rate = 10, service_charge_rate = 5`,
  );
  await runBatch([settingUpsertStatement('server_url', SERVER)]);
}

/** With all that may stand below a dish. */
async function dressed([first, second, ...rest]: CartLine[]): Promise<CartLine[]> {
  const [extra] = await query<ChosenModifier>(
    'SELECT modifier_id, id AS option_id, name AS option_name, price FROM modifier_options ORDER BY price DESC',
  );
  const { statement, values } = insertRow('item_modifiers', {
    item_id: first!.menu_item_id,
    modifier_id: extra!.modifier_id,
  });
  await run(statement.replace('INSERT', 'INSERT OR IGNORE'), values);
  const unit_price = first!.base_unit_price + extra!.price;
  const discount = { source: 'manual', value_type: 'nominal', value: 5000, amount: 5000 } as const;
  return [
    { ...first!, unit_price, modifiers: [extra!], notes: 'Tanpa bawang, sambal dipisah' },
    {
      ...second!,
      discount: { ...discount, label: 'Diskon', promotion_id: null, voucher_id: null, approved_by: null },
    },
    ...rest,
  ];
}

function cup(): Uint8Array {
  const [width, height] = [384, 120];
  const data = new Uint8ClampedArray(width * height * 4).fill(255);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      const isCup = y > 20 && y < 100 && Math.abs(x - 180) < 50 - y / 6;
      const isHandle = Math.abs(Math.hypot(x - 230, y - 50) - 20) < 5 && x > 220;
      if (isCup || isHandle) data.fill(0, (y * width + x) * 4, (y * width + x) * 4 + 3);
    }
  }
  return pixelsToBitmapCommand({ data, width, height });
}

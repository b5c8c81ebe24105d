import { getFirst, runBatch, type BatchStatement } from '@/db/database';
import { messageOf } from '@/lib/message-of';
import type { KitchenDestination } from '@/lib/printer-roles';
import { nowIso } from '@/lib/time';
import { couponPageToEscPos } from '@/printing/paper-line';
import { renderKitchenTicket, type KitchenDiff } from '@/printing/kitchen-ticket';
import { labelSetupFromPrinter, renderLabelProgram } from '@/printing/label-programs';
import { labelUnitsForChanges, type LabelUnit } from '@/printing/label-units';
import { cutsPaper, getLabelPrinterConfig, paperWidth, type PrinterConfig } from '@/printing/printer-configs';
import { printDocuments } from '@/printing/transport';
import {
  listKitchenPrinters,
  loadKitchenPrintPlan,
  type KitchenPrinter,
  type KitchenPrintPlan,
} from './kitchen-plan';
import { LABEL_BASELINE_GRACE_MS, syncLabelBaseline } from './label-baseline';
import { adoptOrderForKitchen } from './outside-orders';

export type KitchenPrintResult =
  | { status: 'tercetak'; tujuan: KitchenDestination[] }
  /** This tablet has none of the printers. */
  | { status: 'tanpa-printer' }
  /** Nothing to print. */
  | { status: 'tidak-ada' }
  | { status: 'gagal'; gagal: KitchenDestination[]; tercetak: KitchenDestination[]; pesan: string };

/** The last print of each order: the next one must know what the kitchen was told. */
const lastPrints = new Map<string, Promise<unknown>>();

/** Tells every station what it doesn't know of the order yet. */
export function queueKitchenPrint(
  orderId: string,
  options: { hanyaLabel?: boolean } = {},
): Promise<KitchenPrintResult> {
  return afterPrintsOf(orderId, () => printKitchenChanges(orderId, options));
}

/** Runs a print when all earlier ones of the same order have ended. */
export async function afterPrintsOf<T>(orderId: string, print: () => Promise<T>): Promise<T> {
  const own = (lastPrints.get(orderId) ?? Promise.resolve()).then(print, print);
  lastPrints.set(orderId, own);
  try {
    return await own;
  } finally {
    if (lastPrints.get(orderId) === own) lastPrints.delete(orderId);
  }
}

async function printKitchenChanges(
  orderId: string,
  { hanyaLabel = false }: { hanyaLabel?: boolean },
): Promise<KitchenPrintResult> {
  await adoptOrderForKitchen(orderId);
  const printers = hanyaLabel ? [] : await listKitchenPrinters();
  const labelPrinter = await labelPrinterForOrder(orderId);
  if (printers.length === 0 && !labelPrinter) return { status: 'tanpa-printer' };
  const plan = await loadKitchenPrintPlan(orderId, printers, labelPrinter);
  if (!plan) return { status: 'tidak-ada' };

  const jobs = plan.perPrinter.map((printer) => ({
    tujuan: printer.tujuan as KitchenDestination,
    print: async () => {
      await printTicket(printer, plan, printer.selisih);
      await recordPrinted(orderId, printer.tujuan, printer.selisih);
    },
  }));
  const { label } = plan;
  const units = label ? labelUnitsForChanges(plan.kepala, label.selisih, label.urutan) : [];
  if (label && units.length === 0) await recordPrinted(orderId, 'label', label.selisih);
  else if (label) {
    const print = async () => {
      await printLabels(label.cfg, units);
      await recordPrinted(orderId, 'label', label.selisih);
    };
    jobs.push({ tujuan: 'label', print });
  }
  return printEach(jobs);
}

/** All printers at once: one that fails or takes its time doesn't keep the others waiting. */
export async function printEach(
  jobs: readonly { tujuan: KitchenDestination; print: () => Promise<void> }[],
): Promise<KitchenPrintResult> {
  const failures = await Promise.all(
    jobs.map(({ print }) =>
      print().then(
        () => null,
        (error: unknown) => messageOf(error) || 'Printer tidak menjawab.',
      ),
    ),
  );
  const namesOf = (hasFailed: boolean) =>
    jobs.filter((_, index) => (failures[index] !== null) === hasFailed).map(({ tujuan }) => tujuan);
  const [tercetak, gagal] = [namesOf(false), namesOf(true)];
  const pesan = failures.findLast((failure) => failure !== null);
  if (pesan) return { status: 'gagal', gagal, tercetak, pesan };
  return tercetak.length > 0 ? { status: 'tercetak', tujuan: tercetak } : { status: 'tidak-ada' };
}

export function printTicket(
  { tujuan, cfg }: KitchenPrinter,
  { kepala }: KitchenPrintPlan,
  diff: KitchenDiff,
  salinan = false,
): Promise<void> {
  const lines = renderKitchenTicket(tujuan, kepala, diff, paperWidth(cfg), { salinan }) ?? [];
  return printDocuments(cfg, [couponPageToEscPos(lines, cutsPaper(cfg))]);
}

export function printLabels(cfg: PrinterConfig, units: readonly LabelUnit[]): Promise<void> {
  return printDocuments(cfg, [renderLabelProgram(units, labelSetupFromPrinter(cfg))]);
}

/** The printer for the order's stickers. What was being made before it came counts as labelled. */
export async function labelPrinterForOrder(orderId: string): Promise<PrinterConfig | null> {
  const order = await getFirst<{ outlet_id: string | null }>('SELECT outlet_id FROM orders WHERE id = ?', [
    orderId,
  ]);
  const outletId = order?.outlet_id ?? null;
  const printer = await getLabelPrinterConfig(outletId);
  if (printer) await syncLabelBaseline(outletId, LABEL_BASELINE_GRACE_MS);
  return printer;
}

/** Only paper that came out counts. What didn't is printed by the next attempt. */
async function recordPrinted(
  orderId: string,
  destination: KitchenDestination,
  { catat }: KitchenDiff,
): Promise<void> {
  const now = nowIso();
  await runBatch(
    catat.map(({ order_item_id, nama, qty, tanda }): BatchStatement => ({
      statement: `INSERT INTO kot_tercetak (order_item_id, tujuan, order_id, nama, qty, tanda, updated_at)
          VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT (order_item_id, tujuan) DO UPDATE SET
          order_id = excluded.order_id, nama = excluded.nama, qty = excluded.qty, tanda = excluded.tanda,
          updated_at = excluded.updated_at`,
      values: [order_item_id, destination, orderId, nama, qty, tanda, now],
    })),
  );
}

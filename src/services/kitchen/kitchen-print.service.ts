import { getFirst, type Query } from '@/db/database';
import { messageOf } from '@/lib/message-of';
import type { KitchenDestination } from '@/lib/printer-roles';
import { couponPageToEscPos } from '@/printing/styled-line';
import { renderKitchenTicket, type KitchenDiff } from '@/printing/kitchen-ticket';
import { labelSetupFromPrinter, renderLabelProgram } from '@/printing/label-programs';
import { labelUnitsForChanges, type LabelUnit } from '@/printing/label-units';
import {
  correctPrinterTimes,
  cutsPaper,
  getLabelPrinterConfig,
  paperWidth,
  type PrinterConfig,
} from '@/printing/printer-configs';
import { printWhenReady } from '@/printing/transport';
import { adoptOrderForKitchen } from './adoption';
import {
  hasStickers,
  listKitchenPrinters,
  loadKitchenPrintPlan,
  type KitchenPrinter,
  type KitchenPrintPlan,
} from './kitchen-plan';
import { LABEL_BASELINE_GRACE_MS, syncLabelBaseline } from './label-baseline';

import { confirmPrinted, noteUnderWay } from './paper-under-way';

export type KitchenPrintResult =
  | { status: 'tercetak'; tujuan: KitchenDestination[] }
  /** This tablet has none of the printers. */
  | { status: 'tanpa-printer' }
  /** Nothing to print. */
  | { status: 'tidak-ada' }
  | {
      status: 'gagal';
      gagal: KitchenDestination[];
      tercetak: KitchenDestination[];
      pesan: string;
      /** The paper may be out all the same: a printer stopped answering once it had been written to. */
      mungkinTercetak?: boolean;
    };

/** The printer had begun to write, and how far it came nobody knows. */
class PaperInDoubt extends Error {
  override readonly name = 'PaperInDoubt';
}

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
  await correctPrinterTimes(
    printers.map(({ cfg }) => cfg),
    orderId,
  );
  const labelPrinter = await labelPrinterForOrder(orderId);
  if (printers.length === 0 && !labelPrinter) return { status: 'tanpa-printer' };
  const plan = await loadKitchenPrintPlan(orderId, printers, labelPrinter);
  if (!plan) return { status: 'tidak-ada' };

  const jobs: PrintJobs = plan.perPrinter.map((printer) => ({
    tujuan: printer.tujuan,
    print: () =>
      printOnce(orderId, printer, async (read) => {
        const now = await loadKitchenPrintPlan(orderId, [printer], null, read);
        const [own] = now?.perPrinter ?? [];
        return now && own ? { selisih: own.selisih, documents: [ticket(own, now, own.selisih)] } : null;
      }),
  }));
  const { label } = plan;
  if (label) {
    const readLabels = async (read: Query) => {
      const now = await loadKitchenPrintPlan(orderId, [], label.cfg, read);
      if (!now?.label) return null;
      const { selisih, urutan } = now.label;
      const units = labelUnitsForChanges(now.kepala, selisih, urutan);
      return { selisih, documents: units.length > 0 ? [labels(label.cfg, units)] : [] };
    };
    const printer = { tujuan: 'label', cfg: label.cfg } as const;
    // Stickers that are out can't be called off: there is nothing to print, and no printer is needed.
    if (hasStickers(label.selisih)) {
      jobs.push({ tujuan: 'label', print: () => printOnce(orderId, printer, readLabels) });
    } else {
      // Unless somebody has ordered more since.
      const note = await noteUnderWay(orderId, 'label', async (read) => {
        const paper = await readLabels(read);
        return paper && !hasStickers(paper.selisih) ? paper : null;
      });
      if (note) await confirmPrinted(note.kiriman);
    }
  }
  return printEach(jobs);
}

/**
 * What the destination must be told is settled when its printer is there and all paper before is out: a bill
 * that is divided or merged meanwhile takes along what counts as told. False when nothing is left to tell.
 */
function printOnce(
  orderId: string,
  { tujuan, cfg }: { tujuan: KitchenDestination; cfg: PrinterConfig },
  readPaper: (read: Query) => Promise<{ selisih: KitchenDiff; documents: Uint8Array<ArrayBuffer>[] } | null>,
): Promise<boolean> {
  return printWhenReady(cfg, async (write) => {
    const note = await noteUnderWay(orderId, tujuan, readPaper);
    if (!note) return false;
    try {
      await write(note.plan.documents);
      await confirmPrinted(note.kiriman);
    } catch (error) {
      throw new PaperInDoubt(messageOf(error), { cause: error });
    }
    return note.plan.documents.length > 0;
  });
}

type PrintJobs = { tujuan: KitchenDestination; print: () => Promise<boolean | void> }[];

/** All printers at once: one that fails or takes its time doesn't keep the others waiting. */
export async function printEach(jobs: Readonly<PrintJobs>): Promise<KitchenPrintResult> {
  const outcomes = await Promise.allSettled(jobs.map(({ print }) => print()));
  const destinationsWhere = (holds: (outcome: PromiseSettledResult<boolean | void>) => boolean) =>
    jobs.filter((_, index) => holds(outcomes[index]!)).map(({ tujuan }) => tujuan);
  const tercetak = destinationsWhere((outcome) => outcome.status === 'fulfilled' && outcome.value !== false);
  const errors = outcomes.flatMap((outcome) => (outcome.status === 'rejected' ? [outcome.reason] : []));
  if (errors.length > 0) {
    return {
      status: 'gagal',
      gagal: destinationsWhere(({ status }) => status === 'rejected'),
      tercetak,
      pesan: messageOf(errors.at(-1)) || 'Printer tidak menjawab.',
      mungkinTercetak: errors.some((error) => error instanceof PaperInDoubt),
    };
  }
  return tercetak.length > 0 ? { status: 'tercetak', tujuan: tercetak } : { status: 'tidak-ada' };
}

export function ticket(
  { tujuan, cfg }: KitchenPrinter,
  { kepala }: KitchenPrintPlan,
  diff: KitchenDiff,
  salinan = false,
): Uint8Array<ArrayBuffer> {
  const lines = renderKitchenTicket(tujuan, kepala, diff, paperWidth(cfg), { salinan }) ?? [];
  return couponPageToEscPos(lines, cutsPaper(cfg));
}

export function labels(cfg: PrinterConfig, units: readonly LabelUnit[]): Uint8Array<ArrayBuffer> {
  return renderLabelProgram(units, labelSetupFromPrinter(cfg));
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

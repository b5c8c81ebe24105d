import { query, runBatch } from '@/db/background';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { participantReceiptLines, type ParticipantReceipt } from '@/printing/coupon-lines';
import { getPrinterConfig } from '@/printing/printer-configs';
import { printStyledPages } from '@/printing/styled-pages';
import { arenaRequest } from '@/services/central/arena-request';

interface QueuedReceipt {
  id: string;
  bukti: ParticipantReceipt;
}

/** What came out, and the server hasn't been told yet. */
const PRINTED_KEY = 'arena_bukti_tercetak';

/**
 * Prints what tournament players have paid for at the server. Each receipt holds a lottery ticket: what has come
 * out is only reported again, however often that fails. The first failure ends it until the next time.
 */
export async function printRemoteArenaReceipts(): Promise<void> {
  if (!(await getPrinterConfig('kasir'))) return;
  const queue = await arenaRequest<QueuedReceipt[]>('/cetak', { read: query, needsData: true });
  const stored = (await readSetting(PRINTED_KEY, query))?.split('\n') ?? [];
  const printed = new Set(stored.filter((name) => queue.some((entry) => nameOf(entry) === name)));
  for (const entry of queue) {
    if (!printed.has(nameOf(entry))) {
      const isPrinted = await printStyledPages((width) => [participantReceiptLines(entry.bukti, width)]);
      if (!isPrinted) return;
      printed.add(nameOf(entry));
      await runBatch([settingUpsertStatement(PRINTED_KEY, [...printed].join('\n'))]);
    }
    const path = `/cetak/${encodeURIComponent(entry.id)}/selesai`;
    await arenaRequest(path, { method: 'POST', body: {}, read: query });
  }
}

/** The server may want another copy of the same one later. */
function nameOf({ id, bukti }: QueuedReceipt): string {
  return `${id} ${bukti.dicetak ?? 0}`;
}

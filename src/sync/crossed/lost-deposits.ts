import * as background from '@/db/background';
import { writeChecked } from '@/db/checked-change';
import { HELD_HERE_SQL } from '@/db/order-status';
import { settingUpsertStatement } from '@/db/settings';
import type { DepositFate } from '@/lib/floor/reservation';
import { formatRupiah } from '@/lib/money/money';
import { todayWib, wibDate } from '@/lib/time';
import { noticeStatement } from '@/services/kitchen/kept-notices';
import { DEPOSIT_CARRIER_SQL } from '@/services/order/ground/deposit';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';

interface LostDeposit {
  id: string;
  number: string;
  name: string;
  amount: number;
  fate: DepositFate | null;
  /** The other bill that was paid with it. */
  other: string | null;
}

const TOLD = 'dp_kurang:';
const DAYS_MS = 14 * 24 * 60 * 60_000;

/**
 * Bills that were paid here with a deposit which had gone elsewhere, before the tablets could know of each other.
 * Whoever took the money hears once how much is missing.
 */
export async function tellLostDeposits(): Promise<void> {
  const lost = await writeChecked(
    (read) =>
      read<LostDeposit>(
        `SELECT o.id, o.local_order_number AS number, pesan.customer_name AS name, pesan.dp_nasib AS fate,
           MIN(o.deposit_amount - COALESCE(o.dp_saldo, 0), o.total) AS amount,
           (SELECT local_order_number FROM orders WHERE id = ${DEPOSIT_CARRIER_SQL}) AS other
         FROM dining_reservations AS pesan JOIN orders AS o ON o.reservation_id = pesan.id
         WHERE pesan.reservation_date BETWEEN ? AND ? AND o.status IN ('paid', 'refunded')
           AND o.deposit_amount > COALESCE(o.dp_saldo, 0) AND ${HELD_HERE_SQL}
           AND (pesan.dp_nasib IS NOT NULL OR ${DEPOSIT_CARRIER_SQL} IS NOT o.id)
           AND NOT EXISTS (SELECT 1 FROM app_settings WHERE key = '${TOLD}' || o.id)`,
        [wibDate(new Date(Date.now() - DAYS_MS)), todayWib()],
      ),
    (found) => ({
      statements:
        found.length > 0
          ? found.flatMap((one) => [
              noticeStatement(noticeOf(one)),
              settingUpsertStatement(TOLD + one.id, String(one.amount)),
            ])
          : null,
      result: found,
    }),
    background,
  );
  if (lost.length > 0) await useKitchenPrintStore.getState().muatKabar();
}

function noticeOf({ id, number, name, amount, fate, other }: LostDeposit) {
  const gone = { dikembalikan: 'sudah dikembalikan', hangus: 'sudah hangus' };
  const why = fate ? gone[fate] : `juga dipotong di nota ${other}`;
  const money = formatRupiah(amount);
  return {
    orderId: TOLD + id,
    judul: `DP kurang ${money}`,
    pesan: `DP ${name} ${why}, padahal nota ${number} dibayar di sini dengan potongan DP itu. Kurang bayarnya ${money}.`,
  };
}

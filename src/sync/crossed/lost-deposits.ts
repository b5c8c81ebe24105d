import * as background from '@/db/background';
import { writeChecked } from '@/db/checked-change';
import type { Query } from '@/db/database';
import { deleteSettingStatement, settingUpsertStatement } from '@/db/settings';
import type { DepositFate } from '@/lib/floor/reservation';
import { formatRupiah } from '@/lib/money/money';
import { todayWib, wibDate } from '@/lib/time';
import { forgetNoticeStatement, noticeStatement } from '@/services/kitchen/kept-notices';
import { DEPOSIT_CARRIER_SQL } from '@/services/order/ground/deposit';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';

interface DepositTrouble {
  /** What is told once: the bill that lacks money, or the guests who are owed some. */
  key: string;
  amount: number;
  title: string;
  text: string;
}

const TOLD = 'dp_kurang:';
const DAYS_MS = 14 * 24 * 60 * 60_000;

/**
 * Bills that were paid here before the tablets could know of each other: with a deposit that had gone elsewhere, or
 * without the one that their guests had left. Whoever took the money hears once how much is missing, or is to go back.
 */
export async function tellLostDeposits(): Promise<void> {
  const troubles = await writeChecked(
    async (read) => ({
      found: [...(await findMissing(read)), ...(await findForgotten(read))],
      used: await findUsedSince(read),
    }),
    ({ found, used }) => ({
      statements:
        found.length + used.length > 0
          ? [
              ...found.flatMap(({ key, amount, title, text }) => [
                noticeStatement({ orderId: TOLD + key, judul: title, pesan: text }),
                settingUpsertStatement(TOLD + key, String(amount)),
              ]),
              ...used.flatMap(({ id }) => [
                forgetNoticeStatement(TOLD + id),
                deleteSettingStatement(TOLD + id),
              ]),
            ]
          : null,
      result: found.length + used.length,
    }),
    background,
  );
  if (troubles > 0) await useKitchenPrintStore.getState().muatKabar();
}

const isNotTold = (key: string) => `NOT EXISTS (SELECT 1 FROM app_settings WHERE key = '${TOLD}' || ${key})`;
/** Whoever has taken the money for the order `o` has moved its goods. */
const IS_PAID_HERE = `EXISTS (SELECT 1 FROM inventory_postings WHERE order_id = o.id AND kind = 'deduct')`;
const lately = () => [wibDate(new Date(Date.now() - DAYS_MS)), todayWib()];

async function findMissing(read: Query): Promise<DepositTrouble[]> {
  const rows = await read<{
    id: string;
    number: string;
    name: string;
    amount: number;
    fate: DepositFate | null;
    /** The other bill that was paid with it. */
    other: string | null;
  }>(
    `SELECT o.id, o.local_order_number AS number, pesan.customer_name AS name, pesan.dp_nasib AS fate,
       MIN(o.deposit_amount - o.dp_saldo, o.total) AS amount,
       (SELECT local_order_number FROM orders WHERE id = ${DEPOSIT_CARRIER_SQL}) AS other
     FROM dining_reservations AS pesan CROSS JOIN orders AS o ON o.reservation_id = pesan.id
     WHERE pesan.reservation_date BETWEEN ? AND ? AND o.status IN ('paid', 'refunded')
       AND o.deposit_amount > o.dp_saldo AND ${IS_PAID_HERE}
       AND (pesan.dp_nasib IS NOT NULL OR ${DEPOSIT_CARRIER_SQL} IS NOT o.id) AND ${isNotTold('o.id')}`,
    lately(),
  );
  const gone = { dikembalikan: 'sudah dikembalikan', hangus: 'sudah hangus' };
  return rows.map(({ id, number, name, amount, fate, other }) => {
    const why = fate ? gone[fate] : `sudah dipakai di nota ${other}`;
    const money = formatRupiah(amount);
    // The house still has money that was forfeited: nobody is charged again.
    const [title, text] =
      fate === 'hangus'
        ? [
            `DP kurang ${money}`,
            `DP ${name} ${why}, padahal nota ${number} dibayar di sini dengan potongan DP itu. Kurang bayarnya ${money}.`,
          ]
        : [
            `Nota ${number} kurang bayar ${money}`,
            `DP ${name} ${why}, tetapi masih dipotong di nota ${number}. Tagih ${money} bila tamunya masih ada.`,
          ];
    return { key: id, amount, title, text };
  });
}

/** Another tablet had seated them, and this one took the whole price for strangers. */
async function findForgotten(read: Query): Promise<DepositTrouble[]> {
  const rows = await read<{ id: string; number: string; name: string; amount: number }>(
    `SELECT pesan.id, o.local_order_number AS number, pesan.customer_name AS name, pesan.deposit_amount AS amount
     FROM dining_reservations AS pesan CROSS JOIN orders AS o ON o.id = pesan.order_id
     WHERE pesan.reservation_date BETWEEN ? AND ? AND pesan.status = 'completed' AND pesan.deposit_amount > 0
       AND pesan.dp_nasib IS NULL AND o.status IN ('paid', 'refunded') AND ${IS_PAID_HERE}
       AND ${DEPOSIT_CARRIER_SQL} IS NULL AND ${isNotTold('pesan.id')}`,
    lately(),
  );
  return rows.map(({ id, number, name, amount }) => {
    const money = formatRupiah(amount);
    return {
      key: id,
      amount,
      title: `DP belum dipotong ${money}`,
      text: `${name} sudah membayar DP ${money}, tetapi nota ${number} dibayar penuh di sini. Kembalikan ${money} kepada ${name}.`,
    };
  });
}

/** They have ordered more, and paid that with it: nobody owes it to them any more. */
function findUsedSince(read: Query): Promise<{ id: string }[]> {
  return read(
    `SELECT pesan.id FROM app_settings CROSS JOIN dining_reservations AS pesan ON pesan.id = substr(key, ${TOLD.length + 1})
     WHERE key GLOB '${TOLD}*' AND (pesan.dp_nasib IS NOT NULL OR ${DEPOSIT_CARRIER_SQL} IS NOT NULL)`,
  );
}

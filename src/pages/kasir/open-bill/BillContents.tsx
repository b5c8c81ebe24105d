import { useQuery } from '@tanstack/react-query';
import { Amount } from '@/components/ui/Amount';
import { bringIntoView } from '@/components/ui/bring-into-view';
import { formatQtyTimesSign } from '@/lib/money/quantity';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { formatClock } from '@/lib/time';
import { billContentsQuery } from '@/services/bills/open-bills.queries';

/** What is on the bill, by the time at which it was ordered. */
export function BillContents({ card }: { card: OpenBillCard }) {
  const { data: rows, isError } = useQuery(billContentsQuery(card.orderIds, card.hanyaDibuat));
  if (isError && !rows) {
    return <p className="text-label text-bahaya">Pesanan belum bisa dibaca. Tutup lalu buka lagi.</p>;
  }
  if (!rows) return <p className="text-label text-tinta-2">Memuat pesanan…</p>;
  if (rows.length === 0) {
    return <p className="text-label text-tinta-2">Belum ada menu yang ditagih di bill ini.</p>;
  }
  const times = rows.map(({ pada }) => (pada ? formatClock(pada) : ''));
  const hasGroups = new Set(times).size > 1;
  return (
    // With the bill's name above it and its buttons below.
    <div ref={bringIntoView} className="scroll-mt-28 scroll-mb-18 rounded-tombol bg-baki px-3 py-2">
      <ul>
        {rows.map((row, index) => (
          <li key={row.id} className={row.menunggu ? 'text-tinta-2' : ''}>
            {hasGroups && times[index] !== times[index - 1] && (
              <p className="pt-2 text-kecil font-tegas text-tinta-2">Dipesan {times[index]}</p>
            )}
            <div className="flex items-baseline gap-2 py-1 text-label">
              <span className="w-10 shrink-0 font-tebal">{formatQtyTimesSign(row.jumlah)}</span>
              <span className="min-w-0 flex-1">
                {row.nama}
                <span className="block text-kecil text-tinta-2">
                  {[!hasGroups && times[index], row.rincian, row.menunggu && 'menunggu dibuat']
                    .filter(Boolean)
                    .join(' · ')}
                </span>
              </span>
              <Amount value={row.nilai} size="baris" />
            </div>
          </li>
        ))}
      </ul>
      <p className="border-t border-garis pt-2 text-kecil text-tinta-2">
        Harga per menu sebelum pajak dan biaya layanan.
      </p>
    </div>
  );
}

import { useQuery } from '@tanstack/react-query';
import { TriangleAlert } from 'lucide-react';
import { Link } from 'react-router';
import { pathOf } from '@/lib/shell/screens';
import { QueryView } from '@/components/QueryView';
import { outstandingPostingsQuery } from '@/services/stock/postings';
import { useAppStore } from '@/stores/app.store';

/** Says why the stock below it is more than there is. */
export function PendingPostingsBanner() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const read = useQuery(outstandingPostingsQuery(outletId));
  return (
    <QueryView query={read} loading={null} empty={null}>
      {(postings) => (
        <Link
          to={pathOf('stockPostings')}
          className="flex items-center gap-3 rounded-tombol bg-awas-muda px-4 py-3 text-label font-tegas text-awas"
        >
          <TriangleAlert className="size-5.5 shrink-0" aria-hidden />
          <span className="min-w-0 flex-1">
            {postings.length} pemotongan stok belum selesai. Angka stok di bawah ini lebih besar daripada
            seharusnya.
          </span>
          <span className="shrink-0 font-tebal underline underline-offset-4">Periksa</span>
        </Link>
      )}
    </QueryView>
  );
}

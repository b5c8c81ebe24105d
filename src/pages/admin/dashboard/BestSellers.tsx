import { useQuery } from '@tanstack/react-query';
import { QueryView, type Reading } from '@/components/QueryView';
import { DishThumbnail } from '@/components/ui/DishThumbnail';
import { Panel } from '@/components/ui/Panel';
import { formatQtyTimesSign } from '@/lib/money/quantity';
import type { TopItem } from '@/reports/central-answers';
import type { ReportAnswer } from '@/reports/report-source';
import { menuPhotosQuery } from '@/services/menu/menu-photos';

const TITLE = 'Top 5 Menu Terlaris Hari Ini';

export function BestSellers({ items }: { items: Reading<ReportAnswer<TopItem[]> | undefined> }) {
  // Also for what the server names: its pictures are on this tablet, or nowhere.
  const { data: photos } = useQuery(menuPhotosQuery);
  return (
    <QueryView
      query={items}
      rows={1}
      loading={
        <Panel title={TITLE}>
          <div className="h-25" />
        </Panel>
      }
    >
      {({ data }) => (
        <Panel title={TITLE}>
          {data.length === 0 ? (
            <p className="text-tinta-2">Belum ada transaksi hari ini</p>
          ) : (
            <ol className="flex flex-col gap-2 tegak:grid tegak:grid-cols-5 tegak:gap-3">
              {data.map(({ menu_item_id: id, name, qty, satuan }) => (
                <li
                  key={`${id ?? name} ${satuan}`}
                  className="flex items-center gap-3 tegak:flex-col tegak:gap-0 tegak:text-center tegak:text-label"
                >
                  <DishThumbnail name={name} photo={photos?.get(id ?? '')} />
                  <span className="line-clamp-2 min-w-0 flex-1 wrap-anywhere tegak:order-1 tegak:flex-none">
                    {name}
                  </span>
                  <b className="text-judul font-tebal whitespace-nowrap tegak:mt-1">
                    {formatQtyTimesSign(qty, satuan)}
                  </b>
                </li>
              ))}
            </ol>
          )}
        </Panel>
      )}
    </QueryView>
  );
}

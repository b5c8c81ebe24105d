/*
 * Shows the products of one price level in a long list, each with its usual price, an input for
 * the special one and the difference in percent. The text typed, the save states and the saving
 * itself belong to the hook result handed in by the parent; this component adds just the category
 * filter. A key press goes from PriceRow through change into that hook and comes back as new
 * digits, from which the difference is worked out again. Leaving a field is reported too, because
 * the hook treats an emptied field differently then.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { formatRupiah } from '@/lib/money/money';
import { CategoryFilter } from '@/pages/admin/menu/CategoryFilter';
import { allCategoriesQuery } from '@/services/menu/menu.queries';
import type { PriceLevelItemPrice } from '@/services/menu/price-level.service';
import type { SaveState, useOverridePrices } from './use-override-prices';

/**
 * Handed to LongList as the height of a row, so the content of PriceRow has to fit in it. That is
 * why the name is clamped to two lines and the category line is cut off.
 */
const ROW_HEIGHT = 88;
/**
 * Typed as a Record over SaveState, so a state added there won't compile until it has a text here.
 */
const STATES: Record<SaveState, string> = {
  menyimpan: 'Menyimpan...',
  tersimpan: 'Tersimpan ✓',
  menunggu: 'Menunggu owner',
  gagal: 'Belum tersimpan',
};

/** Every product with its usual price and the one under this level, which is saved while one goes on typing. */
export function OverridePrices({ prices }: { prices: ReturnType<typeof useOverridePrices> }) {
  // The hook runs in the parent, so its reset and the typing here work on the same typed text and
  // timers.
  const { items, states, digitsOf, change, leave } = prices;
  const { data: categories = [] } = useQuery(allCategoriesQuery);
  const [categoryId, setCategoryId] = useState('');
  // An empty id matches no category, nor does any id while the categories are still loading; the
  // list is then unfiltered.
  const category = categories.find(({ id }) => id === categoryId);
  // The id chosen is turned into a name first, since the match is made on category_name. An item
  // without a category is therefore shown only when no category is picked. Until the items have
  // loaded this is undefined, which also hides the count.
  const shown = items.data?.filter((item) => !category || item.category_name === category.name);
  return (
    <>
      <div className="flex items-center gap-4">
        <CategoryFilter value={categoryId} onChange={setCategoryId} />
        {shown && <p className="text-label text-tinta-2">{shown.length} item</p>}
      </div>
      <QueryView query={items} shown={shown} empty="Tidak ada item ditemukan.">
        {(rows) => (
          <Panel flush>
            <div
              aria-hidden
              className={`${COLUMNS} border-b border-garis py-2 text-label text-tinta-2 max-tegak:hidden`}
            >
              <span>Produk</span>
              <span className="text-right">Harga Default</span>
              <span>Override</span>
              <span className="text-right">Selisih</span>
            </div>
            <LongList
              label="Harga per produk"
              rows={rows}
              rowKey={(item) => item.item_id}
              rowHeight={ROW_HEIGHT}
              row={(item) => (
                <PriceRow
                  item={item}
                  digits={digitsOf(item)}
                  state={states[item.item_id]}
                  onChange={(digits) => change(item, digits)}
                  onLeave={() => leave(item)}
                />
              )}
            />
          </Panel>
        )}
      </QueryView>
    </>
  );
}

/**
 * Shared by the heading and the rows; changing the widths in one place only would push them out of
 * line. It may stand below its first use because it is read on rendering, when the module has
 * finished loading.
 */
const COLUMNS =
  'flex flex-wrap items-center gap-x-4 px-4 tegak:grid tegak:grid-cols-[minmax(0,1fr)_120px_200px_88px]';

function PriceRow({
  item,
  digits,
  state,
  onChange,
  onLeave,
}: {
  item: PriceLevelItemPrice;
  digits: string;
  /**
   * Undefined when no save has been reported for this item or its message has been dropped again.
   */
  state: SaveState | undefined;
  onChange: (digits: string) => void;
  onLeave: () => void;
}) {
  // Uses the digits in the field, not the stored price, so the percentage follows the typing
  // before anything is saved.
  const { text, tone } = difference(item.base_price, digits);
  // On a narrow screen the price columns are hidden: the usual price moves next to the category,
  // and the difference goes under the input, where a save state takes its place. That line is
  // positioned absolutely, so a message coming or going doesn't change the row's height.
  return (
    <div className={`${COLUMNS} py-3 tegak:py-0`}>
      <div className="min-w-0 grow-999 basis-[7em]">
        <p className="line-clamp-2 leading-[1.18] font-tegas">{item.item_name}</p>
        <p className="truncate text-label text-tinta-2">
          <span className="tegak:hidden">{formatRupiah(item.base_price)} · </span>
          {item.category_name ?? 'Tanpa Kategori'}
        </p>
      </div>
      <p className="text-right max-tegak:hidden">{formatRupiah(item.base_price)}</p>
      <div className="relative grow basis-[9.4em]">
        <RupiahInput
          label={`Override ${item.item_name}`}
          hideLabel
          placeholder="Harga default"
          value={digits}
          onChange={onChange}
          onBlur={onLeave}
        />
        <p
          role="status"
          className={`absolute top-full right-0 text-mini ${state === 'gagal' ? 'text-bahaya' : 'text-tinta-2'}`}
        >
          {state ? STATES[state] : digits && <span className={`tegak:hidden ${tone}`}>{text}</span>}
        </p>
      </div>
      <p className={`text-right font-tegas max-tegak:hidden ${tone}`}>{text}</p>
    </div>
  );
}

/** How much dearer or cheaper than usual. */
function difference(base: number, digits: string): { text: string; tone: string } {
  // Empty means no special price, so there is nothing to compare. The negated test also catches
  // NaN along with zero and negative bases, which would give a meaningless percentage.
  if (digits === '' || !(base > 0)) return { text: '—', tone: 'text-tinta-2' };
  const price = Number(digits);
  // A base of 20000 and a price of 23000 give +15.0%; 18000 gives -10.0%. Only the plus has to be
  // added by hand, as toFixed writes the minus itself.
  const percent = (((price - base) / base) * 100).toFixed(1);
  // The tone compares the prices and not the rounded text: 20001 against 20000 reads +0.0% but is
  // still marked as dearer. Equal prices get no tone.
  return {
    text: `${price >= base ? '+' : ''}${percent}%`,
    tone: price > base ? 'text-awas' : price < base ? 'text-baik' : '',
  };
}

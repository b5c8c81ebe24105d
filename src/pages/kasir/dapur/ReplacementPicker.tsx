/*
 * Lets somebody choose one menu item, its variant and a number of portions, and hands that to the
 * caller as a list with one entry. The menu comes from a query and the search text narrows it; a
 * tap on a row stores the choice, which opens that row's variants and stepper. The choice is kept
 * apart from the search, so it stays chosen, and can be sent, even while the search hides its row.
 * The sending itself, its busy state and its error belong to the caller.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { FormSheet } from '@/components/ui/FormSheet';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { Stepper } from '@/components/ui/Stepper';
import { SearchField } from '@/components/ui/TextField';
import { formatRupiah } from '@/lib/money/money';
import {
  replacementMenuQuery,
  type MenuDecisionRequest,
  type RejectedMenuEntry,
} from '@/services/kitchen/menu-change';

const MOST_LISTED = 60;
const MOST_PORTIONS = 20;

interface Chosen {
  itemId: string;
  variantId?: string;
  quantity: number;
}

/** What the buyer takes in place of the dish that couldn't be made. */
export function ReplacementPicker({
  entry,
  busy,
  error,
  onClose,
  onSend,
}: {
  entry: RejectedMenuEntry;
  busy: boolean;
  error: string | null;
  onClose: () => void;
  onSend: (items: MenuDecisionRequest['items']) => void;
}) {
  const [search, setSearch] = useState('');
  const [chosen, setChosen] = useState<Chosen | null>(null);
  const read = useQuery(replacementMenuQuery);
  const menu = read.data;
  const wanted = search.trim().toLowerCase();
  // An empty search matches each name, so the list begins as the first 60 items in the query's
  // order. The cut comes after the filter, so an item further down is still found by typing part
  // of its name. Until the menu is there this is undefined and not an empty list, which keeps the
  // sentence about no match off the screen.
  const found = menu?.items.filter(({ name }) => name.toLowerCase().includes(wanted)).slice(0, MOST_LISTED);
  const variantsOf = (id: string) => menu?.variants.filter(({ item_id }) => item_id === id) ?? [];
  // The first variant is taken at once, so an item that has variants starts with one; an item
  // without variants gets undefined. Another tap on the same item keeps its quantity but goes back
  // to the first variant. Going from one item with 3 portions to another starts that one at 1.
  const choose = (itemId: string) =>
    setChosen((before) => ({
      itemId,
      variantId: variantsOf(itemId)[0]?.id,
      quantity: before?.itemId === itemId ? before.quantity : 1,
    }));
  // Does nothing without a choice. For an item without variants `variant_id` is left out of the
  // entry altogether.
  const send = () =>
    chosen &&
    onSend([
      {
        menu_item_id: chosen.itemId,
        ...(chosen.variantId ? { variant_id: chosen.variantId } : {}),
        quantity: chosen.quantity,
      },
    ]);

  return (
    <FormSheet
      isChoice
      title={`Ganti ${entry.nama_menu}`}
      saveLabel="Kirim pengganti"
      busyLabel="Mengirim…"
      disabled={!chosen}
      saving={{ save: send, busy, error }}
      onClose={onClose}
    >
      <div className="flex flex-col gap-3">
        <p className="text-label text-tinta-2">
          Saldo dari menu ini {formatRupiah(entry.nilai)}. Lebih murah: selisihnya tetap di saldo. Lebih
          mahal: kekurangannya masuk Open Bill.
        </p>
        <SearchField placeholder="Cari menu" label="Cari menu" value={search} onChange={setSearch} />
        <QueryView query={read} rows={4} />
        <div role="radiogroup" aria-label="Menu pengganti" className="flex flex-col gap-2">
          {found?.map(({ id, name, base_price }) => {
            // An item id is a string, so a match also proves that `chosen` isn't null, and the
            // block below may read it without another check.
            const isChosen = chosen?.itemId === id;
            return (
              <div key={id} className="flex flex-col gap-2">
                <ChoiceRow
                  kind="radio"
                  checked={isChosen}
                  disabled={busy}
                  detail={<Amount value={base_price} />}
                  onSelect={() => choose(id)}
                >
                  {name}
                </ChoiceRow>
                {isChosen && (
                  <div className="flex flex-col gap-2 pb-2 pl-6">
                    {variantsOf(id).map((variant) => (
                      <ChoiceRow
                        key={variant.id}
                        kind="radio"
                        checked={chosen.variantId === variant.id}
                        disabled={busy}
                        onSelect={() => setChosen({ ...chosen, variantId: variant.id })}
                      >
                        {variant.name}
                      </ChoiceRow>
                    ))}
                    <div className="flex items-center justify-between gap-3">
                      Jumlah
                      <Stepper
                        label="jumlah"
                        value={chosen.quantity}
                        max={MOST_PORTIONS}
                        disabled={busy}
                        onChange={(quantity) => setChosen({ ...chosen, quantity })}
                      />
                    </div>
                    <p className="text-label text-tinta-2">
                      Harga akhir termasuk pajak dihitung pusat dengan rumus nota.
                    </p>
                  </div>
                )}
              </div>
            );
          })}
          {found?.length === 0 && <p className="text-tinta-2">Tidak ada menu yang cocok.</p>}
        </div>
      </div>
    </FormSheet>
  );
}

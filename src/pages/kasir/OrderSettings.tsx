/*
 * Lets the cashier set the order mode and the table of the current sale, writing both straight
 * into the shared cart. Table choice shows only for eating in, at an outlet that uses tables and
 * has some active. Beside the controls, effects put an empty new sale on an allowed mode and on
 * the outlet's own price level. Those corrections run only while this component is mounted.
 */
import { useQuery } from '@tanstack/react-query';
import { Armchair, Utensils } from 'lucide-react';
import { useEffect, useState } from 'react';
import { activeOrderModes, orderTypeLabel, resolveDefaultOrderMode, type OrderMode } from '@/lib/kasir';
import { defaultPriceLevel } from '@/lib/price-levels';
import { priceLevelsQuery } from '@/services/menu/price-level.service';
import { activeTableCountQuery, diningTableQuery } from '@/services/tables/tables.service';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { TablePickerDialog } from './TablePickerDialog';

const CONTROL =
  'flex min-h-12 items-center gap-2 rounded-tombol bg-kertas px-3 text-label font-tegas shadow-kartu [&_svg]:size-5.5';

/** How the sale is served: chosen before its first line, and kept with the cart. */
export function OrderSettings() {
  const { orderType, tableId, setOrderType, setTable } = useCartStore();
  const settings = useAppStore((state) => state.settings);
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { table: hasTables, labels } = useFeatureFlags();
  const { data: table } = useQuery(diningTableQuery(tableId));
  // Asked only when tables are in use and the outlet is known. Until the count arrives it is 0,
  // which keeps the table button hidden.
  const { data: tableCount = 0 } = useQuery({
    ...activeTableCountQuery(outletId),
    enabled: hasTables && outletId !== '',
  });
  const [isPicking, setPicking] = useState(false);
  // The select lists these plus the cart's own mode, so a cart whose mode has since been switched
  // off still shows it. The Set drops the double when the mode is in both.
  const modes = activeOrderModes(settings.mode_order_active);
  useFreshSaleDefaults(modes);
  // TODO(menu): choose the delivery partner and another price level here
  return (
    <>
      <label className={CONTROL}>
        <Utensils aria-hidden />
        <select
          aria-label="Mode order"
          className="min-h-12 bg-transparent outline-none"
          value={orderType}
          onChange={(event) => setOrderType(event.target.value)}
        >
          {[...new Set<string>([...modes, orderType])].map((mode) => (
            <option key={mode} value={mode}>
              {orderTypeLabel(mode)}
            </option>
          ))}
        </select>
      </label>
      {orderType === 'dine_in' && hasTables && tableCount > 0 && (
        <button type="button" className={CONTROL} onClick={() => setPicking(true)}>
          <Armchair aria-hidden />
          {table ? `${labels.table} ${table.table_number}` : `Pilih ${labels.table}`}
        </button>
      )}
      {isPicking && (
        <TablePickerDialog
          outletId={outletId}
          chosenId={tableId}
          onCancel={() => setPicking(false)}
          onSelect={(id) => {
            // Sets the table in the cart first, then closes the picker; cancelling leaves the
            // chosen table as it was.
            setTable(id);
            setPicking(false);
          }}
        />
      )}
    </>
  );
}

/** An empty new sale starts in the outlet's mode and at its own prices. */
function useFreshSaleDefaults(modes: readonly OrderMode[]): void {
  // An empty id stands in until the outlet is loaded.
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const chosen = useAppStore((state) => state.settings.mode_order_default);
  const { data: levels } = useQuery(priceLevelsQuery(outletId));
  const { orderType, priceLevelId, setOrderType, setPriceLevel } = useCartStore();
  // A resumed bill isn't fresh even with no lines, so its mode and prices are left alone. The
  // first line added ends freshness too.
  const isFresh = useCartStore((cart) => cart.items.length === 0 && !cart.isResumed);
  const mode = resolveDefaultOrderMode(chosen, modes);
  const isAllowed = modes.some((allowed) => allowed === orderType);
  useEffect(() => {
    // Steps in only when the current mode isn't allowed. If the cashier picks another allowed mode
    // before adding a line, that choice stands, even where the default differs.
    if (isFresh && !isAllowed) setOrderType(mode);
  }, [isFresh, isAllowed, mode, setOrderType]);
  useEffect(() => {
    // Waits for the levels: without them there is nothing to choose from, and the cart keeps its
    // level.
    if (!isFresh || !levels) return;
    // Null when no default level is found for this outlet, and null is then what the cart gets.
    const own = defaultPriceLevel(levels, outletId)?.id ?? null;
    // Setting the level changes priceLevelId, which runs this effect again. By then the two are
    // equal, so it stops there.
    if (own !== priceLevelId) setPriceLevel(own);
  }, [isFresh, levels, outletId, priceLevelId, setPriceLevel]);
}

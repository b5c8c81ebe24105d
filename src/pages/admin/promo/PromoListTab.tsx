/*
 * Shows the promotions in a list where a tap on a row opens `PromoEditor` and the switch beside it
 * turns the promotion on or off directly. The switch acts through `useAct` without opening the
 * editor, and the add button uses the same editor with no promotion to start from.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { useAct } from '@/components/use-act';
import type { Tables } from '@/db/rows';
import { formatRupiah } from '@/lib/money/money';
import { formatPercent } from '@/lib/money/percent';
import { allPromotionsQuery } from '@/services/customers/promo.queries';
import { setPromotionActive } from '@/services/customers/promo.service';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { PromoEditor } from './PromoEditor';
import { promoTypeLabel } from './promo-types';

type Promotion = Tables['promotions'];

export function PromoListTab({ head }: { head: TabHead }) {
  const promotions = useQuery(allPromotionsQuery);
  // Null means the editor is closed, `new` opens it blank, and a row opens it for editing. Closing
  // goes through null and unmounts the editor, so the next one starts from its own row.
  const [edited, setEdited] = useState<Promotion | 'new' | null>(null);
  // One `busy` serves the whole list: while one switch is being saved, the others are disabled
  // too.
  const { act, busy } = useAct();
  return (
    <TabScreen head={head} footer={<AddButton label="Tambah Promo" onClick={() => setEdited('new')} />}>
      <Panel title="Daftar Promo" flush>
        <QueryView query={promotions} rows={4} empty="Belum ada promo.">
          {(rows) => (
            <LongList
              label="Daftar Promo"
              rows={rows}
              rowKey={({ id }) => id}
              row={(promotion) => (
                <div className="flex items-center pr-4">
                  <div className="min-w-0 flex-1">
                    <ListRow
                      onClick={() => setEdited(promotion)}
                      title={promotion.name}
                      detail={promoTypeLabel(promotion.type)}
                      amount={valueOf(promotion)}
                    />
                  </div>
                  <ToggleSwitch
                    hideLabel
                    label={`${promotion.name} aktif`}
                    checked={promotion.is_active === 1}
                    disabled={busy}
                    onChange={(on) => act(() => setPromotionActive(promotion.id, on))}
                  />
                </div>
              )}
            />
          )}
        </QueryView>
      </Panel>
      {edited && <PromoEditor promotion={edited === 'new' ? null : edited} onClose={() => setEdited(null)} />}
    </TabScreen>
  );
}

/**
 * The short text at the end of a row. For a gift, buying 3 and getting 1 reads `1 dari 3` when the
 * gift is the bought item and `3 + 1` when it is another. Two null ids also count as the same
 * item. Other types show their value as a percentage or in rupiah.
 */
function valueOf({ type, value, value_type, buy_qty, get_qty, get_item_id, item_id }: Promotion): string {
  if (type === 'buy_x_get_y') {
    return get_item_id === item_id ? `${get_qty} dari ${buy_qty}` : `${buy_qty} + ${get_qty}`;
  }
  return value_type === 'percent' ? formatPercent(value) : formatRupiah(value);
}

/*
 * Lists the vouchers with their promotion, period and use, lets each be switched on or off, and
 * opens the generator for new ones. Two queries feed it: the vouchers are the rows, and the
 * promotions give both the names in those rows and the choices of the generator. QueryView
 * receives the two together, while the footer and the notice look at the promotions on their own.
 */
import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { useAct } from '@/components/use-act';
import type { Tables } from '@/db/rows';
import { formatDay } from '@/lib/time';
import { allPromotionsQuery, allVouchersQuery } from '@/services/customers/promo.queries';
import { setVoucherActive } from '@/services/customers/promo.service';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { VoucherGenerator } from './VoucherGenerator';

export function VoucherListTab({ head }: { head: TabHead }) {
  const vouchers = useQuery(allVouchersQuery);
  const promotions = useQuery(allPromotionsQuery);
  // One busy flag serves the switches of all rows, so while it is set none of them can be turned.
  const { act, busy } = useAct();
  // Only promotions of type "voucher" can have codes generated here. Until the promotions are
  // there this is an empty list, which keeps the button disabled. The notice therefore also checks
  // promotions.data: without that it would tell the user to create a promotion while the list is
  // still loading.
  const sources = promotions.data?.filter(({ type }) => type === 'voucher') ?? [];
  return (
    <TabScreen
      head={head}
      footer={
        <AddButton
          label="Generate Voucher"
          disabled={sources.length === 0}
          form={(close) => <VoucherGenerator promotions={sources} onClose={close} />}
        />
      }
    >
      {promotions.data && sources.length === 0 && (
        <Notice>
          Buat dulu promo dengan tipe <b>voucher</b> di tab Promo sebelum generate kode.
        </Notice>
      )}
      <Panel title="Daftar Voucher" flush>
        <QueryView query={[vouchers, promotions]} rows={4} empty="Belum ada voucher.">
          {([rows, promos]) => (
            <LongList
              label="Daftar Voucher"
              rows={rows}
              rowKey={({ id }) => id}
              row={(voucher) => (
                <div className="flex items-center pr-4">
                  <div className="min-w-0 flex-1">
                    <ListRow
                      title={voucher.code}
                      detail={[promos.find(({ id }) => id === voucher.promotion_id)?.name, periodOf(voucher)]
                        .filter(Boolean)
                        .join(' · ')}
                      amount={`${voucher.used_count}/${voucher.max_uses}`}
                    />
                  </div>
                  <ToggleSwitch
                    hideLabel
                    label={`${voucher.code} aktif`}
                    checked={voucher.is_active === 1}
                    disabled={busy}
                    onChange={(on) => act(() => setVoucherActive(voucher.id, on))}
                  />
                </div>
              )}
            />
          )}
        </QueryView>
      </Panel>
    </TabScreen>
  );
}

/**
 * Gives an empty string when neither end is set, so that the filter in the row's detail drops it
 * together with its separator. With one end set, the other shows as a dash: only a start gives
 * "start → —".
 */
function periodOf({ valid_from: from, valid_to: to }: Tables['vouchers']): string {
  // The first ten characters are the day, so a stored value with a time after it is shown as a day
  // too.
  const day = (text: string | null) => (text ? formatDay(text.slice(0, 10)) : '—');
  return from || to ? `${day(from)} → ${day(to)}` : '';
}

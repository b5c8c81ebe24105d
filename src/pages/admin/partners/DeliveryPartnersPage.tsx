/*
 * Lists the delivery partners, lets the user add, edit or switch one on and off, and shows the COD
 * they still hold and their figures for the last 30 days. The page and its Performance panel share
 * just the outlet id: partners, COD total and performance are separate queries, so one can be
 * loading or fail while the others are shown. A single state value decides whether the partner
 * form is open and for whom. The switches write through act, and its busy flag locks them while a
 * change runs.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { AddButton } from '@/components/ui/AddButton';
import { DataTable } from '@/components/ui/DataTable';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { useAct } from '@/components/use-act';
import type { Tables } from '@/db/rows';
import { formatPercent } from '@/lib/money/percent';
import { pathOf } from '@/lib/shell/screens';
import { partnerPerformanceQuery, type DeliveryPartnerPerformance } from '@/reports/delivery-partners';
import {
  allPartnersQuery,
  partnerCodTotalQuery,
  setDeliveryPartnerActive,
} from '@/services/customers/delivery-partner.service';
import { useAppStore } from '@/stores/app.store';
import { DeliveryPartnerForm } from './DeliveryPartnerForm';

type Partner = Tables['delivery_partners'];
/**
 * A fixed 24 hours in milliseconds, so the window built from it counts elapsed time and not
 * calendar days.
 */
const DAY_MS = 86_400_000;

/** Who carries orders to the guests, what they keep of it, and what they still hold. */
export function DeliveryPartnersPage() {
  // With no outlet chosen this is an empty string, and the queries below are still built with it.
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  // Three cases in one value: null keeps the form closed, 'new' opens it blank, and a row opens it
  // for that partner. 'new' is turned into null for the form's partner prop, so null means
  // "closed" here but "create" over there.
  const [edited, setEdited] = useState<Partner | 'new' | null>(null);
  const partners = useQuery(allPartnersQuery(outletId));
  // Takes no date range, unlike the performance table, so this total isn't tied to the 30 days
  // shown further down.
  const cod = useQuery(partnerCodTotalQuery(outletId));
  // One busy flag serves the whole list: while one partner is being switched, the switches of the
  // others are disabled too.
  const { act, busy } = useAct();
  // The form is mounted only while edited is set, so closing it throws away whatever state it
  // holds. It has to stay outside the list's QueryView, or a partner could not be added while that
  // list is empty.
  return (
    <Screen
      wide
      ownerDecides
      back={pathOf('dashboard')}
      footer={<AddButton label="Tambah" onClick={() => setEdited('new')} />}
    >
      <Panel>
        <p className="text-label text-tinta-2">COD masih dipegang mitra</p>
        <QueryView query={cod} rows={1}>
          {(total) => <Amount value={total} size="uang" />}
        </QueryView>
        <p className="text-label text-tinta-2">
          Uang ini belum masuk laci. Catat penyetorannya di halaman Piutang & Hutang.
        </p>
      </Panel>
      <QueryView
        query={partners}
        rows={3}
        empty={
          <EmptyState
            title="Belum ada mitra terdaftar."
            message="Contoh: GoFood, GrabFood, ShopeeFood, atau kurir sendiri."
          />
        }
      >
        {(rows) => (
          <Panel title="Daftar mitra" flush>
            {rows.map((partner) => {
              // The row stores a number, not a boolean. With 1 the name is plain and the switch
              // offers to turn the partner off; with 0 the name is struck through and the switch
              // offers to turn it on.
              const isOn = partner.is_active === 1;
              // The switch sits beside the ListRow and not inside it, so flipping it doesn't open
              // the form as well. A null commission is shown as 0 percent, and a missing phone is
              // filtered out before the join, which leaves no loose separator behind the
              // commission.
              return (
                <div key={partner.id} className="flex items-center pr-4">
                  <div className="min-w-0 flex-1">
                    <ListRow
                      onClick={() => setEdited(partner)}
                      title={<span className={isOn ? '' : 'text-tinta-2 line-through'}>{partner.name}</span>}
                      detail={[`Komisi ${formatPercent(partner.commission_pct ?? 0)}`, partner.phone]
                        .filter(Boolean)
                        .join(' · ')}
                    />
                  </div>
                  <ToggleSwitch
                    hideLabel
                    label={isOn ? 'Nonaktifkan mitra' : 'Aktifkan mitra'}
                    checked={isOn}
                    disabled={busy}
                    onChange={(on) => act(() => setDeliveryPartnerActive(partner.id, on))}
                  />
                </div>
              );
            })}
          </Panel>
        )}
      </QueryView>
      <Performance outletId={outletId} />
      {edited && (
        <DeliveryPartnerForm
          partner={edited === 'new' ? null : edited}
          outletId={outletId}
          onClose={() => setEdited(null)}
        />
      )}
    </Screen>
  );
}

function Performance({ outletId }: { outletId: string }) {
  // The initializer runs once per mount, which keeps both ends of the range fixed. Worked out in
  // the body, they would differ by some milliseconds on every render and hand the query new
  // arguments each time. A page left open therefore keeps the range it started with.
  const [range] = useState(() => {
    const now = Date.now();
    // Runs from 30 days back to one day ahead: opened at noon on day 100, it spans noon on day 70
    // to noon on day 101. Both ends are UTC ISO strings, the earlier one first.
    return [new Date(now - 30 * DAY_MS).toISOString(), new Date(now + DAY_MS).toISOString()] as const;
  });
  // The spread passes start and end as the second and third arguments; "as const" above makes the
  // range a pair, so the compiler can check the count.
  const performance = useQuery(partnerPerformanceQuery(outletId, ...range));
  return (
    <Panel title="Performa 30 hari">
      <QueryView
        query={performance}
        rows={3}
        empty={<p className="text-tinta-2">Belum ada order delivery dalam 30 hari terakhir.</p>}
      >
        {(rows) => (
          <DataTable<DeliveryPartnerPerformance>
            label="Performa 30 hari"
            rows={rows}
            rowKey={({ partner_id }) => partner_id ?? ''}
            columns={[
              { id: 'mitra', title: 'Mitra', cell: (row) => row.partner_name },
              { id: 'order', title: 'Order', number: true, cell: (row) => row.order_count },
              {
                id: 'jual',
                title: 'Penjualan',
                number: true,
                cell: (row) => <Amount value={row.gross_sales} />,
              },
              {
                id: 'komisi',
                title: 'Komisi',
                number: true,
                // The percentage decides, not the amount: a partner at 0 percent gets a dash,
                // while one at 20 percent without sales still gets an amount.
                cell: (row) => (row.commission_pct > 0 ? <Amount value={row.estimated_commission} /> : '—'),
              },
              {
                id: 'cod',
                title: 'COD belum setor',
                number: true,
                // Zero and negative balances both become a dash, so the warning colour is kept for
                // money that is still owed.
                cell: (row) =>
                  row.cod_outstanding > 0 ? (
                    <Amount value={row.cod_outstanding} className="text-awas" />
                  ) : (
                    '—'
                  ),
              },
            ]}
          />
        )}
      </QueryView>
      <p className="mt-3 text-label text-tinta-2">
        Penjualan dan komisi sudah dikurangi retur pada tanggal returnya. Komisi adalah perkiraan dari persen
        yang diatur per mitra — bukan tagihan resmi dari pihak mitra.
      </p>
    </Panel>
  );
}

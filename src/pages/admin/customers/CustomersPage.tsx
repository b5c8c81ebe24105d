import { useQuery } from '@tanstack/react-query';
import { useCallback, useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { AddButton } from '@/components/ui/AddButton';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { Filters } from '@/components/ui/Filters';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { SearchField } from '@/components/ui/TextField';
import { useSearch } from '@/components/use-search';
import { customerMatchesSearch } from '@/lib/people/customer-rules';
import { pathOf } from '@/lib/shell/screens';
import { customersQuery } from '@/services/customers/customer.queries';
import type { CustomerListRow } from '@/services/customers/customer.service';
import { useAppStore } from '@/stores/app.store';
import { CustomerFormSheet } from './CustomerFormSheet';

/** Named buyers: who takes bills on account, has food delivered, or is remembered by name. */
export function CustomersPage() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const [search, setSearch] = useState('');
  const [withInactive, setWithInactive] = useState(false);
  const [edited, setEdited] = useState<CustomerListRow | 'new' | null>(null);
  const customers = useQuery(customersQuery(outletId, withInactive));
  const found = useSearch(customers.data, search, customerMatchesSearch);
  const row = useCallback(
    (customer: CustomerListRow) => <CustomerRow customer={customer} onOpen={() => setEdited(customer)} />,
    [],
  );
  return (
    <Screen
      wide
      back={pathOf('dashboard')}
      footer={<AddButton label="Tambah" onClick={() => setEdited('new')} />}
    >
      <Filters
        active={withInactive ? 1 : 0}
        search={<SearchField placeholder="Cari nama atau nomor HP" value={search} onChange={setSearch} />}
      >
        <ChoiceRow kind="checkbox" checked={withInactive} onSelect={() => setWithInactive(!withInactive)}>
          Tampilkan yang nonaktif
        </ChoiceRow>
      </Filters>
      <QueryView
        query={customers}
        shown={found}
        empty={
          customers.data?.length ? (
            'Tidak ada pelanggan yang cocok.'
          ) : (
            <EmptyState
              title="Belum ada pelanggan."
              message="Pelanggan bisa ditambah di sini atau langsung dari keranjang saat melayani."
            />
          )
        }
      >
        {(rows) => (
          <Panel flush>
            <LongList label="Pelanggan" rows={rows} rowKey={({ id }) => id} row={row} />
          </Panel>
        )}
      </QueryView>
      {edited && (
        <CustomerFormSheet
          customer={edited === 'new' ? null : edited}
          outletId={outletId}
          onClose={() => setEdited(null)}
        />
      )}
    </Screen>
  );
}

function CustomerRow({ customer, onOpen }: { customer: CustomerListRow; onOpen: () => void }) {
  const { name, phone, address, is_active: active, sisa_piutang: debt, bon_terbuka: bills } = customer;
  const isOff = active !== 1;
  return (
    <ListRow
      onClick={onOpen}
      title={<span className={isOff ? 'text-tinta-2' : ''}>{isOff ? `${name} (nonaktif)` : name}</span>}
      detail={[phone, address].filter(Boolean).join(' · ') || 'Tanpa nomor HP'}
      amount={
        debt > 0 && (
          <span className="text-right">
            <span className="text-label text-tinta-2">Bon </span>
            <Amount value={debt} />
            <span className="block text-label text-tinta-2">{bills} nota</span>
          </span>
        )
      }
    />
  );
}

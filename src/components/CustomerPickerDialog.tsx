import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { CUSTOMER_LIMITS, customerMatchesSearch, MIN_CUSTOMER_NAME } from '@/lib/people/customer-rules';
import { formatRupiah } from '@/lib/money/money';
import { customersQuery } from '@/services/customers/customer.queries';
import { saveCustomer, type CustomerListRow } from '@/services/customers/customer.service';
import { useAuthStore } from '@/stores/auth.store';
import { QueryView } from './QueryView';
import { BottomSheet } from './ui/BottomSheet';
import { Button } from './ui/Button';
import { FormSheet } from './ui/FormSheet';
import { ListRow } from './ui/ListRow';
import { LongList } from './ui/LongList';
import { noteNextScreen } from './ui/stray-clicks';
import { SearchField, TextField } from './ui/TextField';
import { useSave } from './use-save';
import { useSearch } from './use-search';

interface CustomerPickerProps {
  outletId: string;
  /** What the search starts with. */
  initialSearch?: string;
  onPick: (customer: CustomerListRow) => void;
  onClose: () => void;
}

/** Chooses one of the outlet's customers, or adds a new one on the spot. */
export function CustomerPickerDialog({ initialSearch = '', ...props }: CustomerPickerProps) {
  const [search, setSearch] = useState(initialSearch);
  const [isAdding, setAdding] = useState(false);
  return isAdding ? (
    <NewCustomer {...props} firstName={search.trim()} onBack={() => setAdding(false)} />
  ) : (
    <CustomerSearch {...props} search={search} onSearch={setSearch} onAdd={() => setAdding(true)} />
  );
}

function CustomerSearch({
  outletId,
  search,
  onSearch,
  onPick,
  onAdd,
  onClose,
}: CustomerPickerProps & { search: string; onSearch: (text: string) => void; onAdd: () => void }) {
  const customers = useQuery(customersQuery(outletId));
  const found = useSearch(customers.data, search, customerMatchesSearch);
  return (
    <BottomSheet
      title="Pilih pelanggan"
      onClose={onClose}
      footer={
        <Button className="w-full" onClick={onAdd}>
          Tambah pelanggan baru
        </Button>
      }
    >
      <div className="flex min-h-80 flex-col gap-3">
        <SearchField
          autoFocus
          label="Cari nama atau nomor HP"
          placeholder="Cari nama atau nomor HP"
          value={search}
          onChange={onSearch}
        />
        <QueryView
          query={customers}
          shown={found}
          rows={4}
          empty={customers.data?.length ? 'Tidak ada pelanggan yang cocok.' : 'Belum ada pelanggan.'}
        >
          {(rows) => (
            <div className="-mx-4">
              <LongList
                label="Pelanggan"
                rows={rows}
                rowKey={({ id }) => id}
                row={(customer) => (
                  <ListRow
                    title={customer.name}
                    detail={
                      [customer.phone, customer.address].filter(Boolean).join(' · ') || 'Tanpa nomor HP'
                    }
                    amount={
                      customer.sisa_piutang > 0 && (
                        <span className="text-label font-tegas text-awas">
                          Bon {formatRupiah(customer.sisa_piutang)}
                        </span>
                      )
                    }
                    onClick={() => {
                      // A dish lies where the name was.
                      noteNextScreen();
                      onPick(customer);
                    }}
                  />
                )}
              />
            </div>
          )}
        </QueryView>
      </div>
    </BottomSheet>
  );
}

function NewCustomer({
  outletId,
  firstName,
  onPick,
  onBack,
}: CustomerPickerProps & { firstName: string; onBack: () => void }) {
  const cache = useQueryClient();
  const userId = useAuthStore((state) => state.currentUser?.id);
  const [name, setName] = useState(firstName);
  const [phone, setPhone] = useState('');
  const [address, setAddress] = useState('');
  const saving = useSave(
    async () => {
      if (!userId) return undefined;
      const id = await saveCustomer({ id: null, outletId, name, phone, address, userId });
      const customers = await cache.fetchQuery(customersQuery(outletId));
      return customers.find((customer) => customer.id === id);
    },
    { fallback: 'Pelanggan gagal disimpan.', onDone: (added) => added && onPick(added) },
  );

  return (
    <FormSheet
      title="Pelanggan baru"
      saveLabel="Simpan dan pilih"
      busyLabel="Menyimpan…"
      closeLabel="Kembali"
      disabled={name.trim().length < MIN_CUSTOMER_NAME}
      saving={saving}
      onClose={onBack}
    >
      <TextField
        label="Nama pelanggan"
        autoFocus
        autoComplete="off"
        maxLength={CUSTOMER_LIMITS.name}
        value={name}
        onChange={setName}
      />
      <TextField
        label="Nomor HP (opsional)"
        type="tel"
        autoComplete="off"
        maxLength={CUSTOMER_LIMITS.phone}
        value={phone}
        onChange={setPhone}
      />
      <TextField
        label="Alamat (opsional)"
        autoComplete="off"
        maxLength={CUSTOMER_LIMITS.address}
        value={address}
        onChange={setAddress}
      />
    </FormSheet>
  );
}

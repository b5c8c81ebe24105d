/*
 * Shows the movements and the running balance of one supplier or one customer. Control runs in
 * steps: the side decides which list of parties is fetched, the chosen party starts the ledger
 * query, and Ledger draws its answer. Side and party are state of this tab alone and have to
 * change together, since a party means something only for its own side. Balances come with the
 * report; nothing is added up here.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { SelectField } from '@/components/ui/SelectField';
import { EmptyState } from '@/components/ui/StateMessage';
import { formatDay } from '@/lib/time';
import type { LedgerEntry, LedgerReport } from '@/reports/ledgers';
import { ledgerCustomersQuery, ledgerQuery } from '@/reports/local-reports.queries';
import { activeSuppliersQuery } from '@/services/stock/suppliers';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { ReportTable } from './ReportTable';

type Side = 'supplier' | 'customer';

/** The running balance of whoever owes, through the period. */
export function LedgerReportTab({ head, period }: ReportTabProps) {
  const [side, setSide] = useState<Side>('supplier');
  // Holds a supplier's id or a customer's name, depending on the side. Empty means that nobody is
  // chosen yet.
  const [party, setParty] = useState('');
  // Only the list of the chosen side is fetched. Suppliers don't depend on the period, customers
  // do, so their list can change when other dates are picked.
  const suppliers = useQuery({ ...activeSuppliersQuery, enabled: side === 'supplier' });
  const customers = useQuery({ ...ledgerCustomersQuery(period), enabled: side === 'customer' });
  // Waits for a party; without the condition the query would run for an empty one as soon as the
  // tab opens.
  const ledger = useQuery({ ...ledgerQuery(side, party, period), enabled: party !== '' });
  // Brings both lists into the form the select field wants. For a customer the name is value and
  // label at once, because that is what the ledger is looked up by. Stays undefined until the list
  // has come, which the options below allow for.
  const parties =
    side === 'supplier'
      ? suppliers.data?.map(({ id, name }) => ({ value: id, label: name }))
      : customers.data?.map(({ customer_name: name }) => ({ value: name, label: name }));
  return (
    <ReportScreen head={head}>
      <SegmentedChoice
        label="Pihak"
        value={side}
        onChange={(next) => {
          // Both are set in the same event, so React renders them together. If the party stayed,
          // the ledger would be asked for a customer whose name is a supplier's id.
          setSide(next);
          setParty('');
        }}
        options={[
          { id: 'supplier', label: 'Hutang Supplier' },
          { id: 'customer', label: 'Piutang Customer' },
        ]}
      />
      <QueryView query={side === 'supplier' ? suppliers : customers} rows={1}>
        {() => (
          <SelectField
            label={side === 'supplier' ? 'Supplier' : 'Customer'}
            value={party}
            onChange={setParty}
            options={[
              { value: '', label: `— Pilih ${side} —` },
              ...(parties ?? []),
              // Of whoever owes nothing new in this period, the ledger is still on the screen.
              ...(party && !parties?.some(({ value }) => value === party)
                ? [{ value: party, label: party }]
                : []),
            ]}
          />
        )}
      </QueryView>
      {party === '' ? (
        <EmptyState message={`Pilih ${side} untuk melihat riwayat transaksi dan saldo berjalannya.`} />
      ) : (
        <QueryView query={ledger}>{(found) => <Ledger ledger={found} side={side} />}</QueryView>
      )}
    </ReportScreen>
  );
}

function Ledger({ ledger, side }: { ledger: LedgerReport; side: Side }) {
  const { opening_balance: before, entries, closing_balance: after } = ledger;
  if (entries.length === 0) return <EmptyState message="Tidak ada transaksi di periode ini." />;
  // A made-up first row that carries the balance from before the period, so that the table's
  // balances have a visible start. It is left out when that balance is 0. As it isn't part of
  // entries, indexOf gives -1 for it: with 50,000 before the period its key is "-1 50000", which
  // can't meet the key of a real entry, as those count from 0.
  const opening: LedgerEntry = {
    date: '—',
    description: 'Saldo awal (sebelum periode)',
    debit: 0,
    credit: 0,
    balance: before,
  };
  // The direction of the debt turns with the side: money the business owes to a supplier, or money
  // a customer owes to it. Used only for a closing balance above 0.
  const owed = side === 'supplier' ? 'Masih harus dibayar ke supplier' : 'Masih ditagih ke customer';
  return (
    <>
      <ReportFigures
        main={{ label: 'Saldo Akhir', value: Math.abs(after) }}
        others={[{ label: 'Artinya', value: after > 0 ? owed : 'Tidak ada sisa' }]}
      />
      <ReportTable
        label="Buku besar"
        rows={before === 0 ? entries : [opening, ...entries]}
        // A balance with its place: two entries of a day may read the same.
        rowKey={(row) => `${entries.indexOf(row)} ${row.balance}`}
        columns={(of) => [
          of.text('tanggal', 'Tanggal', (row) => formatDay(row.date)),
          of.text('keterangan', 'Keterangan', (row) => row.description),
          of.money('tambah', 'Tambah', (row) => row.debit, { dash: true }),
          of.money('bayar', 'Bayar', (row) => row.credit, { dash: true, tone: 'text-baik' }),
          of.money('saldo', 'Saldo', (row) => row.balance),
        ]}
        note="Saldo sudah termasuk sisa sebelum periode (baris “Saldo awal”), jadi saldo akhir di atas adalah kewajiban sebenarnya — bukan hanya mutasi di rentang ini."
      />
    </>
  );
}

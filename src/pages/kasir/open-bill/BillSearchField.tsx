import { SearchField } from '@/components/ui/TextField';
import { BILL_SEARCH_PLACEHOLDER } from '@/lib/order/bill-search';

export function BillSearchField({ value, onChange }: { value: string; onChange: (typed: string) => void }) {
  return (
    <SearchField
      placeholder={BILL_SEARCH_PLACEHOLDER}
      aria-label="Cari kode, nama, nomor atau meja"
      value={value}
      onChange={onChange}
    />
  );
}

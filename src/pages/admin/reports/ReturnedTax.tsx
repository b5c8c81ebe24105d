import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { formatRupiah } from '@/lib/money/money';
import type { ReportQuery } from '@/reports/counted-sales';
import type { ReportAnswer } from '@/reports/report-source';
import { localReturnedTax } from '@/reports/taxes';

/** Says how much of a report's tax the guests have got back. The central server's reports don't tell that amount. */
export function ReturnedTax({
  answer,
  query,
}: {
  answer: ReportAnswer<unknown> | undefined;
  query: ReportQuery;
}) {
  const isCentral = answer?.sumber === 'pusat';
  const returned = useQuery({
    queryKey: ['pajak-diretur', query],
    queryFn: () => localReturnedTax(query),
    enabled: !isCentral,
  });
  const note = (amount: string) => (
    <p className="text-label text-tinta-2">Termasuk pajak {amount}dari nota yang diretur</p>
  );
  if (isCentral) return note('');
  return (
    <QueryView query={returned} loading={null}>
      {(tax) => tax !== 0 && note(`${formatRupiah(tax)} `)}
    </QueryView>
  );
}

/*
 * Fetches a short text about returned tax and shows it when there is one; while loading it shows
 * nothing.
 */
import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import type { ReportQuery } from '@/reports/counted-sales';
import type { ReportAnswer } from '@/reports/report-source';
import { returnedTaxText } from '@/reports/taxes';

/** Below a report's tax: what of it the guests have got back. */
export function ReturnedTax({
  answer,
  query,
}: {
  answer: ReportAnswer<unknown> | undefined;
  query: ReportQuery;
}) {
  // Counts as local until an answer exists. The source is part of the query key, so a change of
  // source fetches the text anew.
  const source = answer?.sumber ?? 'lokal';
  const note = useQuery({
    queryKey: ['pajak-diretur', query, source],
    queryFn: () => returnedTaxText(query, source),
  });
  return (
    <QueryView query={note} loading={null}>
      {(text) => text && <p className="text-label text-tinta-2">{text}</p>}
    </QueryView>
  );
}

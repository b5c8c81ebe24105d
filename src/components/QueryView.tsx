import type { ReactNode } from 'react';
import { Button } from './ui/Button';
import { Notice } from './ui/Notice';
import { EmptyState, ErrorState } from './ui/StateMessage';

/** What `useQuery` gives, as far as it is shown here. */
export interface Reading<T = unknown> {
  data: T;
  isError: boolean;
  refetch: () => unknown;
}

type Found<Q> = Q extends Reading
  ? Exclude<Q['data'], undefined>
  : { [K in keyof Q]: Q[K] extends Reading ? Exclude<Q[K]['data'], undefined> : never };

interface QueryViewProps<Q, Shown> {
  /** One query, or several that are shown together: `[rows, totals]`. */
  query: Q;
  /** What a search or filter has left of it. */
  shown?: Shown;
  /** Stands where there are no rows (of the first query): a sentence, or an `EmptyState` that says more. */
  empty?: ReactNode;
  /** So many grey rows tell that a list is coming. */
  rows?: number;
  /** The shape of what comes, where it isn't a list; null for a line that takes no room until it is known. */
  loading?: ReactNode;
  failure?: string;
  children?: (found: Exclude<Shown, undefined>) => ReactNode;
}

/** Shows what was read, that it is being read, that it can't be read, or that there is nothing. */
export function QueryView<const Q extends Reading | readonly Reading[], Shown = Found<Q>>({
  query,
  shown,
  empty,
  rows = 6,
  loading = <LoadingRows rows={rows} />,
  failure = 'Gagal memuat data. Coba lagi.',
  children,
}: QueryViewProps<Q, Shown>) {
  const readings: readonly Reading[] = 'refetch' in query ? [query] : query;
  const answers = readings.map(({ data }) => data);
  const failed = readings.filter(({ isError }) => isError);
  const retry = () => failed.forEach(({ refetch }) => void refetch());
  const notice = failed.length > 0 && (
    <Notice
      tone="bahaya"
      action={
        <Button size="sedang" className="text-tinta" onClick={retry}>
          Coba lagi
        </Button>
      }
    >
      {failure}
    </Notice>
  );
  if (answers.includes(undefined)) {
    if (failed.length === 0) return loading;
    // A picture is larger than such a part itself.
    if (loading === null || rows === 1) return notice;
    return <ErrorState message={failure} action={<Button onClick={retry}>Coba lagi</Button>} />;
  }
  const found = shown ?? ('refetch' in query ? answers[0] : answers);
  return (
    <>
      {/* What was read before stays, since somebody may be typing in it. */}
      {notice}
      {empty !== undefined && isNothing(shown ?? answers[0]) ? (
        <Nothing empty={empty} />
      ) : (
        children?.(found as Exclude<Shown, undefined>)
      )}
    </>
  );
}

/** The shape of the list that is coming. */
function LoadingRows({ rows }: { rows: number }) {
  return (
    <div role="status" aria-busy aria-label="Memuat" className="overflow-hidden rounded-kartu bg-kertas">
      {Array.from({ length: rows }, (_, row) => (
        <div
          key={row}
          className="flex min-h-16 items-center gap-4 px-4 not-first:border-t not-first:border-garis"
        >
          <div className="flex-1 space-y-2">
            <div className="h-4 w-2/5 rounded-tanda bg-baki" />
            <div className="h-3 w-3/5 rounded-tanda bg-baki" />
          </div>
          <div className="h-4 w-20 rounded-tanda bg-baki" />
        </div>
      ))}
    </div>
  );
}

function isNothing(found: unknown): boolean {
  return found === null || (Array.isArray(found) && found.length === 0);
}

function Nothing({ empty }: { empty: ReactNode }) {
  return typeof empty === 'string' ? <EmptyState message={empty} /> : empty;
}

import type { ReactNode } from 'react';
import { Button } from './ui/Button';
import { LoadingRows } from './ui/LoadingShape';
import { Notice } from './ui/Notice';
import { EmptyState, ErrorState } from './ui/StateMessage';

/** What `useQuery` gives, as far as it is shown here. */
interface Reading {
  data: unknown;
  isError: boolean;
  refetch: () => unknown;
}

type Found<Q> = Q extends Reading
  ? Exclude<Q['data'], undefined>
  : { [K in keyof Q]: Q[K] extends Reading ? Exclude<Q[K]['data'], undefined> : never };

interface QueryViewProps<Q> {
  /** One query, or several that are shown together: `[rows, totals]`. */
  query: Q;
  /** Stands where the (first) query finds no rows: a sentence, or an `EmptyState` that says more. */
  empty?: ReactNode;
  /** The shape of what comes, where it isn't a list. */
  loading?: ReactNode;
  failure?: string;
  children?: (found: Found<Q>) => ReactNode;
}

/** Shows what was read, that it is being read, that it can't be read, or that there is nothing. */
export function QueryView<const Q extends Reading | readonly Reading[]>({
  query,
  empty,
  loading = <LoadingRows />,
  failure = 'Gagal memuat data. Coba lagi.',
  children,
}: QueryViewProps<Q>) {
  const readings: readonly Reading[] = 'refetch' in query ? [query] : query;
  const found = readings.map(({ data }) => data);
  const failed = readings.filter(({ isError }) => isError);
  const again = <Button onClick={() => failed.forEach(({ refetch }) => void refetch())}>Coba lagi</Button>;
  if (found.includes(undefined)) {
    return failed.length > 0 ? <ErrorState message={failure} action={again} /> : loading;
  }
  return (
    <>
      {/* What was read before stays, since somebody may be typing in it. */}
      {failed.length > 0 && (
        <Notice tone="bahaya" action={again}>
          {failure}
        </Notice>
      )}
      {empty !== undefined && isNothing(found[0]) ? (
        <Nothing empty={empty} />
      ) : (
        children?.(('refetch' in query ? found[0] : found) as Found<Q>)
      )}
    </>
  );
}

function isNothing(found: unknown): boolean {
  return found === null || (Array.isArray(found) && found.length === 0);
}

function Nothing({ empty }: { empty: ReactNode }) {
  return typeof empty === 'string' ? <EmptyState message={empty} /> : empty;
}

import { useQueryClient } from '@tanstack/react-query';
import { useCallback } from 'react';
import { arenaMapQuery } from '@/arena/games.queries';
import { useSave } from '@/components/use-save';
import { picuSinkronSegera } from '@/lib/sync-request';

/** Tells the server one thing. The board then asks it how things stand: a failure may have taken effect, too. */
export function useArenaCommand<Input = void, Result = unknown>(
  command: (input: Input) => Promise<Result>,
  options: { onDone?: (result: Result) => unknown } = {},
) {
  const readHallAnew = useReadHallAnew();
  return useSave((input: Input) => command(input).finally(readHallAnew), options);
}

export function useReadHallAnew(): () => void {
  const queries = useQueryClient();
  return useCallback(() => {
    void queries.invalidateQueries({ queryKey: arenaMapQuery.queryKey });
    // Packages are billed there, and what a game's end costs here depends on it.
    picuSinkronSegera();
  }, [queries]);
}

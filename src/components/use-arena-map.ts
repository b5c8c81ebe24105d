import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { arenaMapQuery } from '@/arena/games.queries';
import { mirrorArenaMap } from '@/stores/arena-settings';

/** The games as the server sees them. What it says of the outlet also decides which menus there are. */
export function useArenaMap(options: { enabled?: boolean; retry?: boolean; refetchInterval?: number } = {}) {
  const query = useQuery({ ...arenaMapQuery, ...options });
  const map = query.data?.peta;
  useEffect(() => {
    if (map) void mirrorArenaMap(map);
  }, [map]);
  return query;
}

import { useQuery } from '@tanstack/react-query';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import { MENU_TUNGGU_OWNER } from '@/services/central/owner-decides';
import { EmptyState } from './ui/StateMessage';

interface NoMenuProps {
  /** What a tablet says that works by itself. */
  alone: string;
  /** How a business that has no dish anywhere gets its first one. */
  first?: string;
}

/** Stands where there is no dish at all. */
export function NoMenu({ alone, first = '' }: NoMenuProps) {
  const { data: isConnected } = useQuery(serverConnectedQuery);
  return <EmptyState message={isConnected ? `${MENU_TUNGGU_OWNER} ${first}`.trim() : alone} />;
}

import { useQuery } from '@tanstack/react-query';
import { Info } from 'lucide-react';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import { PESAN_TUNGGU_OWNER } from '@/services/central/owner-decides';

/** Tells on a connected tablet what becomes of the changes that are made here. */
export function OwnerDecides({ className = '' }: { className?: string }) {
  const { data: isConnected } = useQuery(serverConnectedQuery);
  if (!isConnected) return null;
  return (
    <p className={`flex gap-2 text-label ${className}`}>
      <Info className="size-5 shrink-0 text-info" aria-hidden />
      {PESAN_TUNGGU_OWNER}
    </p>
  );
}

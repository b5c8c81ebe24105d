import { queryOptions } from '@tanstack/react-query';
import { getMemberPointLogs, searchLoyaltyMembers } from './loyalty-members';
import { getLoyaltyProgram, getLoyaltyTiers, loyaltyStatistics } from './loyalty.service';

export const loyaltyProgramQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['loyalty-program', outletId],
    queryFn: () => getLoyaltyProgram(outletId),
    meta: { reads: ['loyalty_programs'] },
  });

export const loyaltyTiersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['loyalty-tiers', outletId],
    queryFn: () => getLoyaltyTiers(outletId),
    meta: { reads: ['loyalty_tiers'] },
  });

export const loyaltyStatisticsQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['loyalty-stats', outletId],
    queryFn: () => loyaltyStatistics(outletId),
    meta: { reads: ['loyalty_members', 'loyalty_tiers', 'loyalty_programs', 'loyalty_point_logs'] },
  });

export const loyaltyMembersQuery = (outletId: string, search: string, tierId: string) =>
  queryOptions({
    queryKey: ['loyalty-members', outletId, search, tierId],
    queryFn: () =>
      searchLoyaltyMembers(outletId, { search: search || undefined, tierId: tierId || undefined }),
    meta: { reads: ['loyalty_members', 'loyalty_tiers'] },
  });

export const memberHistoryQuery = (memberId: string) =>
  queryOptions({
    queryKey: ['member-history', memberId],
    queryFn: () => getMemberPointLogs(memberId),
    meta: { reads: ['loyalty_point_logs'] },
  });

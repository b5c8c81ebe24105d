/*
 * Wraps the loyalty readers in query options for React Query. Each key holds the arguments of its
 * reader, so another outlet, search text, tier or member gets a cache entry of its own.
 */
import { queryOptions } from '@tanstack/react-query';
import { getMemberPointLogs, searchLoyaltyMembers } from './loyalty-members';
import { getLoyaltyProgram, getLoyaltyTiers, loyaltyStatistics } from './loyalty.service';

export const loyaltyProgramQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['loyalty-program', outletId],
    queryFn: () => getLoyaltyProgram(outletId),
  });

export const loyaltyTiersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['loyalty-tiers', outletId],
    queryFn: () => getLoyaltyTiers(outletId),
  });

export const loyaltyStatisticsQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['loyalty-stats', outletId],
    queryFn: () => loyaltyStatistics(outletId),
  });

export const loyaltyMembersQuery = (outletId: string, search: string, tierId: string) =>
  queryOptions({
    queryKey: ['loyalty-members', outletId, search, tierId],
    // Empty texts stand for "no filter" and must become undefined: an empty tier id would
    // otherwise be compared with tier_id and match none of the real tiers.
    queryFn: () =>
      searchLoyaltyMembers(outletId, { search: search || undefined, tierId: tierId || undefined }),
  });

export const memberHistoryQuery = (memberId: string) =>
  queryOptions({
    queryKey: ['member-history', memberId],
    queryFn: () => getMemberPointLogs(memberId),
  });

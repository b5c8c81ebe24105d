/*
 * Lists an outlet's loyalty members under a row of totals, and opens sheets to register a member
 * or look at one. The search text and the tier choice live in the page and feed the members query,
 * so a change of either asks for another list. A click on a row stores the member's id, and the
 * sheet takes its data from the rows now loaded. The totals run on a query of their own and don't
 * follow the search or the tier.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { Settings } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { Button } from '@/components/ui/Button';
import { Filters } from '@/components/ui/Filters';
import { IconButton } from '@/components/ui/IconButton';
import { ListRow } from '@/components/ui/ListRow';
import { Figures as FigureTiles } from '@/components/ui/Figures';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { SelectField } from '@/components/ui/SelectField';
import { EmptyState } from '@/components/ui/StateMessage';
import { SearchField } from '@/components/ui/TextField';
import { NO_TIER_COLOR } from '@/lib/people/loyalty-form';
import { pathOf } from '@/lib/shell/screens';
import type { LoyaltyMemberRow } from '@/services/customers/loyalty-members';
import {
  loyaltyMembersQuery,
  loyaltyStatisticsQuery,
  loyaltyTiersQuery,
} from '@/services/customers/loyalty.queries';
import { useAppStore } from '@/stores/app.store';
import { MemberDetailSheet } from './MemberDetailSheet';
import { MemberInitial, TierName } from './MemberInitial';
import { RegisterMemberSheet } from './RegisterMemberSheet';

/**
 * Pairs a label with the statistics key it reads. The literal types from as const let Figures look
 * up the values by key under the type check.
 */
const TILES = [
  ['Total Member', 'totalMembers'],
  ['Aktif', 'activeMembers'],
  ['Total Poin', 'totalPointsIssued'],
] as const;

/** Guests who collect points, those with most of them first. */
export function MemberListPage() {
  const navigate = useNavigate();
  // Empty while no outlet is chosen; the queries below are then built with an empty id.
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const [search, setSearch] = useState('');
  const [tierId, setTierId] = useState('');
  const [isRegistering, setRegistering] = useState(false);
  // Holds the id and not the row, so that a refetch brings fresh figures into the open sheet.
  const [opened, setOpened] = useState<string | null>(null);
  const { data: tiers = [] } = useQuery(loyaltyTiersQuery(outletId));
  // The search is trimmed first, so a trailing space doesn't ask for another list.
  // keepPreviousData leaves the old rows on screen while the next search loads, instead of an
  // empty list at each new letter.
  const members = useQuery({
    ...loyaltyMembersQuery(outletId, search.trim(), tierId),
    placeholderData: keepPreviousData,
  });
  // Chooses the text for an empty list: no match, or no members yet with a button to register the
  // first. Spaces alone don't count as a search.
  const isNarrowed = search.trim() !== '' || tierId !== '';
  // Undefined when nothing is opened, or when a new search drops the member from the rows; the
  // detail sheet then unmounts.
  const member = members.data?.find(({ id }) => id === opened);
  return (
    <Screen
      wide
      subtitle="Member & Poin"
      aside={
        <IconButton
          label="Setting"
          icon={<Settings />}
          onClick={() => void navigate(pathOf('loyaltySettings'))}
        />
      }
      footer={<AddButton label="Daftar" onClick={() => setRegistering(true)} />}
    >
      <Figures outletId={outletId} />
      <Filters
        active={tierId ? 1 : 0}
        search={<SearchField placeholder="Cari nama / HP..." value={search} onChange={setSearch} />}
      >
        <SelectField
          label="Tier"
          value={tierId}
          onChange={setTierId}
          options={[
            { value: '', label: 'Semua Tier' },
            ...tiers.map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
      </Filters>
      <QueryView
        query={members}
        empty={
          isNarrowed ? (
            'Tidak ada member yang cocok.'
          ) : (
            <EmptyState
              message="Belum ada member terdaftar."
              action={<Button onClick={() => setRegistering(true)}>Daftar Member Pertama</Button>}
            />
          )
        }
      >
        {(rows) => (
          <Panel flush>
            {rows.map((row) => (
              <MemberRow key={row.id} member={row} onOpen={() => setOpened(row.id)} />
            ))}
          </Panel>
        )}
      </QueryView>
      {isRegistering && <RegisterMemberSheet outletId={outletId} onClose={() => setRegistering(false)} />}
      {member && <MemberDetailSheet member={member} onClose={() => setOpened(null)} />}
    </Screen>
  );
}

/**
 * The tier counts are split off first; the rest is read by the keys in TILES, and 12500 shows as
 * 12.500. A tier group with a null name gets an empty list key and the label “Belum tier”.
 */
function Figures({ outletId }: { outletId: string }) {
  const statistics = useQuery(loyaltyStatisticsQuery(outletId));
  return (
    <QueryView query={statistics} loading={null}>
      {({ tierDistribution, ...figures }) => (
        <>
          <FigureTiles
            figures={TILES.map(([label, key]) => ({ label, value: figures[key].toLocaleString('id-ID') }))}
          />
          {tierDistribution.length > 0 && (
            <ul className="flex flex-wrap gap-2 text-label">
              {tierDistribution.map(({ tier_name: name, color, count }) => (
                <li key={name ?? ''} className="flex items-center gap-2 rounded-bulat bg-kertas px-3 py-1">
                  <i className="size-3 rounded-bulat" style={{ backgroundColor: color ?? NO_TIER_COLOR }} />
                  {name ?? 'Belum tier'}: {count}
                </li>
              ))}
            </ul>
          )}
        </>
      )}
    </QueryView>
  );
}

function MemberRow({ member, onOpen }: { member: LoyaltyMemberRow; onOpen: () => void }) {
  return (
    <ListRow
      onClick={onOpen}
      before={<MemberInitial name={member.name} color={member.tier_color} />}
      title={member.name}
      detail={member.phone}
      amount={
        <span className="text-right">
          {member.total_points.toLocaleString('id-ID')} poin
          <TierName member={member} />
        </span>
      }
    />
  );
}

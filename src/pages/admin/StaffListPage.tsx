import { useQuery } from '@tanstack/react-query';
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { useNavigate, useParams } from 'react-router';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { Avatar } from '@/components/ui/Avatar';
import { ListRow } from '@/components/ui/ListRow';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { EmptyState } from '@/components/ui/StateMessage';
import { StateTag } from '@/components/ui/StateTag';
import { showToast } from '@/components/ui/Toast';
import { useViewport } from '@/components/use-viewport';
import { ROLE_LABELS, type Role } from '@/lib/people/hak-akses';
import { pathOf } from '@/lib/shell/screens';
import { staffListQuery } from '@/services/accounts/staff.queries';
import { hakKasirDiLuarStandar, type StaffMember } from '@/services/accounts/staff.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { StaffDetail } from './staff/StaffDetail';
import { StaffForm } from './staff/StaffForm';

const ROLE_FILTERS = [
  { id: 'all', label: 'Semua Role' },
  { id: 'owner', label: 'Owner' },
  { id: 'manager', label: 'Manajer' },
  { id: 'cashier', label: 'Kasir' },
] as const;
const SHOWN = [
  { id: 'active', label: 'Aktif saja' },
  { id: 'all', label: 'Semua' },
] as const;

/**
 * Everybody who works here, and the account that was opened: beside the list on large tablets, in its place
 * elsewhere. Both stay where they are when the tablet is turned, with whatever is being typed.
 */
export function StaffListPage() {
  const navigate = useNavigate();
  const { id: openedId } = useParams();
  const { isLargeTablet } = useViewport();
  const actorId = useAuthStore((state) => state.currentUser?.id);
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const [shown, setShown] = useState<(typeof SHOWN)[number]['id']>('active');
  const [isAdding, setAdding] = useState(false);
  const [role, setRole] = useState<(typeof ROLE_FILTERS)[number]['id']>('all');
  const staff = useQuery(staffListQuery(outletId, shown === 'all'));
  const rows = staff.data?.filter((member) => role === 'all' || member.role === role);
  // Whoever is shown stays, also when the account leaves the list: the same buttons for another one must not come
  // under the finger.
  const [firstId, setFirstId] = useState<string>();
  if (!firstId && rows?.[0]) setFirstId(rows[0].id);
  const shownId = openedId ?? (isLargeTablet ? firstId : undefined);
  // Beside the list, Back leads past all who were looked at.
  const open = (id: string) => void navigate(pathOf('staffMember', id), { replace: isLargeTablet });
  const list = (
    <Screen wide footer={actorId && <AddButton label="Tambah" onClick={() => setAdding(true)} />}>
      <div className="flex flex-col gap-3 tegak:max-lebar:flex-row tegak:max-lebar:items-center tegak:max-lebar:justify-between">
        <SegmentedChoice compact label="Role" options={ROLE_FILTERS} value={role} onChange={setRole} />
        <SegmentedChoice compact label="Akun yang tampil" options={SHOWN} value={shown} onChange={setShown} />
      </div>
      <QueryView query={staff}>
        {(everybody) => (
          <>
            <WideRightsNotice staff={everybody} />
            <StaffRows staff={rows ?? []} openedId={shownId} onOpen={open} />
          </>
        )}
      </QueryView>
    </Screen>
  );
  return (
    <>
      <div className="flex h-full">
        {(isLargeTablet || !shownId) && (
          <div className={isLargeTablet ? 'w-110 shrink-0 border-r border-garis' : 'min-w-0 flex-1'}>
            {list}
          </div>
        )}
        {shownId && (
          <div className="min-w-0 flex-1">
            <StaffDetail key={shownId} id={shownId} back={!isLargeTablet && pathOf('staff')} />
          </div>
        )}
      </div>
      {isAdding && actorId && (
        <StaffForm
          actorId={actorId}
          onClose={() => setAdding(false)}
          onSaved={(id) => {
            setAdding(false);
            open(id);
            showToast('Karyawan baru tersimpan.');
          }}
        />
      )}
    </>
  );
}

function WideRightsNotice({ staff }: { staff: StaffMember[] }) {
  const wide = staff.filter(
    ({ role, permissions }) => role === 'cashier' && hakKasirDiLuarStandar(permissions).length > 0,
  );
  if (wide.length === 0) return null;
  return (
    <Notice tone="awas">
      <strong>{wide.length} kasir</strong> punya hak di luar standar kasir, misalnya melihat laporan usaha
      atau mengubah stok: {wide.map(({ name }) => name).join(', ')}. Buka detailnya untuk merapikan bila tidak
      sengaja diberikan.
    </Notice>
  );
}

function StaffRows({
  staff,
  openedId,
  onOpen,
}: {
  staff: StaffMember[];
  openedId: string | undefined;
  onOpen: (id: string) => void;
}) {
  if (staff.length === 0) return <EmptyState drawing="karyawan" message="Belum ada staf." />;
  return (
    <Panel flush>
      {staff.map((member) => (
        <ListRow
          key={member.id}
          before={<Avatar name={member.name} />}
          title={member.name}
          tag={member.is_active === 1 ? null : <StateTag state="batal">Nonaktif</StateTag>}
          // Beside a long one the role would stand below on a phone.
          detail={<span className="block w-0 min-w-full truncate">{member.email}</span>}
          amount={
            <span className="flex shrink-0 items-center gap-2 text-label text-tinta-2">
              {ROLE_LABELS[member.role as Role]}
              <ChevronRight className="size-5" aria-hidden />
            </span>
          }
          selected={member.id === openedId}
          onClick={() => onOpen(member.id)}
        />
      ))}
    </Panel>
  );
}

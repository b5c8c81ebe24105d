/*
 * Shows one staff account and everything that can be done to it: edit its details, reset its
 * secrets, switch it on or off, and change its rights. The outer component loads the account, and
 * the inner one takes over once there is data, so it can treat the account as present throughout.
 * One refusal function decides which actions are open and supplies the reasons shown. Forms and
 * confirmations open through a single state, while a right is changed directly by its switch.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Avatar } from '@/components/ui/Avatar';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { StateTag } from '@/components/ui/StateTag';
import { useAct } from '@/components/use-act';
import { PERMISSION_GROUPS, ROLE_LABELS, type PermissionFlag, type Role } from '@/lib/people/hak-akses';
import { formatDateTime } from '@/lib/time';
import { staffDetailQuery } from '@/services/accounts/staff.queries';
import {
  hakKasirDiLuarStandar,
  rapikanHakKasir,
  toggleStaff,
  updatePermissions,
  type getStaff,
} from '@/services/accounts/staff.service';
import { useAuthStore } from '@/stores/auth.store';
import { ResetPasswordDialog, ResetPinDialog } from './ResetSecretDialog';
import { StaffForm } from './StaffForm';
import { StaffRights } from './StaffRights';
import { useStaffRefusal } from './use-staff-refusal';

/**
 * Taken from what the service returns, with the promise unwrapped and the missing account removed,
 * so the type follows the service by itself.
 */
type Staff = NonNullable<Awaited<ReturnType<typeof getStaff>>>;
/**
 * The dialogs that can be open, null for none.
 */
type OpenDialog = 'edit' | 'password' | 'pin' | 'status' | 'tidy' | null;

/** One account: who it is, its secrets, and what it may do. */
export function StaffDetail({ id, back }: { id: string; back: string | false }) {
  const staff = useQuery(staffDetailQuery(id));
  // Loaded data comes before the state of the query, so a later fetch that fails does not take the
  // account off the screen. What remains below is loading, failure and an account that does not
  // exist.
  if (staff.data) return <KnownStaff staff={staff.data} back={back} />;
  return (
    <Screen back={back}>
      <QueryView
        query={staff}
        rows={4}
        empty={<EmptyState drawing="karyawan" message="Staf tidak ditemukan." />}
      />
    </Screen>
  );
}

/**
 * Separate from the loading above because its hooks need a known account, and hooks may not be
 * called after an early return.
 */
function KnownStaff({ staff, back }: { staff: Staff; back: string | false }) {
  // Passed on to every change as the one who makes it. It is empty when nobody is signed in.
  const actorId = useAuthStore((state) => state.currentUser?.id ?? '');
  // One value for all five dialogs, so two of them can never be open together.
  const [open, setOpen] = useState<OpenDialog>(null);
  // A refusal is a text to show, or null where the action is allowed, so each button is disabled
  // by comparing with null. The reason for 'ubah-info' stands above the buttons; the one for
  // 'ubah-status' is placed below them only where it differs, which keeps the same sentence from
  // appearing twice.
  const { refusal, connected } = useStaffRefusal(staff);
  const { act } = useAct();
  const close = () => setOpen(null);
  // The flag is stored as a number, so it is compared with 1 and not used as a boolean.
  const active = staff.is_active === 1;
  // The button, the title of the dialog and its confirm button share this verb, so they cannot
  // name different actions.
  const statusVerb = active ? 'Nonaktifkan' : 'Aktifkan';
  // Only cashiers are measured against the standard. Any other role gets an empty list, which
  // hides the notice.
  const extraRights = staff.role === 'cashier' ? hakKasirDiLuarStandar(staff.permissions) : [];

  return (
    <Screen title={staff.name} subtitle={ROLE_LABELS[staff.role as Role]} back={back}>
      <div className="@container flex flex-col gap-4">
        <StaffCard staff={staff} />
        {refusal('ubah-info') && <Notice>{refusal('ubah-info')}</Notice>}
        <div className="grid grid-cols-2 gap-3 @min-[700px]:grid-cols-4">
          <Button disabled={refusal('ubah-info') !== null} onClick={() => setOpen('edit')}>
            Edit Info
          </Button>
          <Button disabled={refusal('reset-sandi') !== null} onClick={() => setOpen('password')}>
            Reset Password
          </Button>
          <Button disabled={refusal('reset-pin') !== null} onClick={() => setOpen('pin')}>
            Reset PIN
          </Button>
          <Button disabled={refusal('ubah-status') !== null} onClick={() => setOpen('status')}>
            {statusVerb}
          </Button>
        </div>
        {refusal('ubah-status') !== refusal('ubah-info') && (
          <p className="-mt-2 text-right text-label text-tinta-2">{refusal('ubah-status')}</p>
        )}
        {extraRights.length > 0 && (
          <ExtraRights
            rights={extraRights}
            connected={connected}
            refusal={refusal('ubah-hak')}
            onTidy={() => setOpen('tidy')}
          />
        )}
        <StaffRights
          staff={staff}
          refusal={refusal}
          onChange={(flag, value) => act(() => updatePermissions(staff.id, { [flag]: value }, actorId))}
        />
      </div>

      {open === 'edit' && <StaffForm staff={staff} actorId={actorId} onClose={close} onSaved={close} />}
      {open === 'password' && <ResetPasswordDialog staffId={staff.id} actorId={actorId} onClose={close} />}
      {open === 'pin' && <ResetPinDialog staffId={staff.id} actorId={actorId} onClose={close} />}
      {open === 'status' && (
        <ConfirmDialog
          title={`${statusVerb} akun ${staff.name}?`}
          message={
            active
              ? 'Akunnya tidak bisa dipakai masuk sampai diaktifkan lagi.'
              : 'Akunnya bisa dipakai masuk lagi.'
          }
          confirmLabel={statusVerb}
          danger={active}
          onCancel={close}
          onConfirm={() => {
            // Closed first, so the confirmation is gone while the change runs and cannot be
            // confirmed a second time.
            close();
            // The service is told only the account and the actor, not the wanted state.
            act(() => toggleStaff(staff.id, actorId));
          }}
        />
      )}
      {open === 'tidy' && (
        <ConfirmDialog
          title={`Matikan hak di luar standar untuk ${staff.name}?`}
          message={
            connected
              ? 'Tablet ini tersambung ke pusat, jadi perubahan dikirim ke dashboard dan baru berlaku di semua perangkat setelah disetujui di Cek Data Tablet. Lebih cepat merapikannya dari dashboard lewat menu Karyawan.'
              : 'Hak lain tidak berubah.'
          }
          confirmLabel="Ya, rapikan"
          onCancel={close}
          onConfirm={() => {
            // Same order as for the status: close, then act.
            close();
            act(() => rapikanHakKasir(staff.id, actorId));
          }}
        />
      )}
    </Screen>
  );
}

/**
 * Who the account belongs to and its state at a glance. Of the PIN it tells only whether one is
 * set, and the line for the last login is left out when there is none.
 */
function StaffCard({ staff }: { staff: Staff }) {
  return (
    <Panel className="flex flex-wrap items-center gap-4">
      <Avatar name={staff.name} />
      <div className="min-w-0 flex-1">
        <p className="font-tebal wrap-anywhere">{staff.name}</p>
        <p className="text-label wrap-anywhere text-tinta-2">{staff.email}</p>
        {staff.last_login_at && (
          <p className="text-label text-tinta-2">Login terakhir: {formatDateTime(staff.last_login_at)}</p>
        )}
      </div>
      <div className="flex basis-full flex-wrap gap-2 tegak:basis-auto">
        {staff.is_active === 1 ? (
          <StateTag state="baik">Aktif</StateTag>
        ) : (
          <StateTag state="batal">Nonaktif</StateTag>
        )}
        {staff.pin_hash ? (
          <StateTag state="baik" sign={false}>
            PIN ✓ Sudah diset
          </StateTag>
        ) : (
          <StateTag state="awas">PIN belum diset</StateTag>
        )}
      </div>
    </Panel>
  );
}

/**
 * Labels by flag, flattened from the groups once when the module loads, so the notice names a
 * right with the same words as its switch.
 */
const RIGHT_LABELS = new Map(
  PERMISSION_GROUPS.flatMap(({ flags }) => flags.map(({ flag, label }) => [flag, label] as const)),
);

/**
 * Warns that a cashier holds rights beyond the standard and offers to take them away. The rights
 * may be intended, so nothing changes until the button is pressed and the dialog behind it
 * confirmed.
 */
function ExtraRights({
  rights,
  connected,
  refusal,
  onTidy,
}: {
  /**
   * Shown by label, or by the bare flag where no group has a label for it.
   */
  rights: PermissionFlag[];
  /**
   * Adds the advice to do this from the dashboard; it does not disable the button.
   */
  connected: boolean;
  /**
   * Null leaves the button usable. A text disables it and becomes its tooltip.
   */
  refusal: string | null;
  onTidy: () => void;
}) {
  return (
    <Notice tone="awas">
      <p className="font-tebal">Hak kasir ini lebih luas dari standar</p>
      <p className="text-tinta">
        Di luar standar: {rights.map((flag) => RIGHT_LABELS.get(flag) ?? flag).join(', ')}. Standar kasir kini
        tidak melihat laporan usaha dan tidak mengubah stok. Bila memang sengaja diberikan, biarkan saja.
        {connected &&
          ' Tablet ini tersambung ke pusat: rapikan dari dashboard lewat menu Karyawan supaya langsung berlaku di semua perangkat.'}
      </p>
      <Button
        size="sedang"
        className="mt-3 text-tinta"
        disabled={refusal !== null}
        title={refusal ?? undefined}
        onClick={onTidy}
      >
        Rapikan hak
      </Button>
    </Notice>
  );
}

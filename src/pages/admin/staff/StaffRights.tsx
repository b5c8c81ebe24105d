/*
 * Draws a switch for each right, grouped by subject, and reports a flipped one to the caller as
 * the flag with its new value. It keeps no state: a switch shows what the account holds, so it
 * moves only when new account data comes in.
 */
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { MANAGER_ONLY_RIGHTS, PERMISSION_GROUPS, type PermissionFlag } from '@/lib/people/hak-akses';
import type { StaffMember } from '@/services/accounts/staff.service';
import type { StaffRefusal } from './use-staff-refusal';

/** What an account may do, one switch for each right. */
export function StaffRights({
  staff,
  refusal,
  onChange,
}: {
  staff: StaffMember;
  refusal: StaffRefusal;
  onChange: (flag: PermissionFlag, value: 0 | 1) => void;
}) {
  const isOwner = staff.role === 'owner';
  // Locks all switches at once, whichever right they stand for.
  const locked = isOwner || refusal('ubah-hak') !== null;
  const rightOf = (flag: PermissionFlag) => {
    // An owner counts as holding every right, whatever the stored flags say.
    const on = isOwner || staff.permissions[flag] === 1;
    const managersOnly = staff.role === 'cashier' && MANAGER_ONLY_RIGHTS.includes(flag);
    const mayGive = !managersOnly && refusal('ubah-hak', [flag]) === null;
    // A right that is on can be taken away even if it could not be given. A cashier holding a
    // manager-only right can thus have it switched off, after which the switch is locked.
    return { on, managersOnly, disabled: locked || (!on && !mayGive) };
  };
  return (
    <section className="flex flex-col gap-3">
      <h2 className="text-judul font-tebal">Hak Akses</h2>
      {isOwner && <Notice>Role Owner (Owner) memiliki semua akses dan tidak dapat dikurangi.</Notice>}
      <div className="grid items-start gap-4 @min-[640px]:grid-cols-2">
        {PERMISSION_GROUPS.map(({ title, flags }) => (
          <Panel key={title} title={title}>
            {flags.map(({ flag, label }) => {
              const { on, managersOnly, disabled } = rightOf(flag);
              return (
                <ToggleSwitch
                  key={flag}
                  label={<span className={disabled ? 'text-tinta-2' : ''}>{label}</span>}
                  description={managersOnly && 'Hanya berlaku untuk manajer'}
                  checked={on}
                  disabled={disabled}
                  onChange={() => onChange(flag, on ? 0 : 1)}
                />
              );
            })}
          </Panel>
        ))}
      </div>
    </section>
  );
}

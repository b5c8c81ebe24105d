/*
 * One form for both creating a staff account and editing one, told apart by whether an account is
 * passed in. All fields live in one state object, which is checked as a whole on saving and then
 * sent to the matching service call. Both ways end with the id of the account, which goes to the
 * caller. The role has its own field, because who is signed in and whose account it is decide what
 * may be chosen.
 */
import { useState } from 'react';
import { ActorVerificationField, useActorProof } from '@/components/ActorVerificationField';
import { FormSheet } from '@/components/ui/FormSheet';
import { PinField } from '@/components/PinField';
import { SelectField } from '@/components/ui/SelectField';
import { PasswordField, TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { ROLE_OPTIONS, type Role } from '@/lib/people/hak-akses';
import { MANAGEABLE_ROLES } from '@/lib/people/kebijakan-staf';
import { createStaff, editStaff, type StaffMember } from '@/services/accounts/staff.service';
import { useAuthStore } from '@/stores/auth.store';
import { staffFormProblem, type StaffFormValues } from './staff-form';

/** A new account, or the details of one that exists. */
export function StaffForm({
  staff,
  actorId,
  onClose,
  onSaved,
}: {
  staff?: StaffMember;
  actorId: string;
  onClose: () => void;
  /** With the id of the account. */
  onSaved: (id: string) => unknown;
}) {
  // Read on the first render only, so a refetch of the account does not overwrite what is being
  // typed. The secrets start empty even for an existing account, where empty means no change.
  const [form, setForm] = useState<StaffFormValues>({
    name: staff?.name ?? '',
    email: staff?.email ?? '',
    role: (staff?.role ?? 'cashier') as Role,
    password: '',
    passwordRepeated: '',
    pin: '',
    pinRepeated: '',
  });
  // The last argument is true only when an existing account is being given a new PIN, and it turns
  // false again when the PIN field is emptied.
  const proof = useActorProof(actorId, staff?.id ?? '', staff !== undefined && form.pin !== '');
  const saving = useSave(
    async () => {
      // Checked on saving and not while typing. The first problem is thrown, which ends the save
      // before any service call.
      const problem = staffFormProblem(form, !staff, proof.isComplete);
      if (problem) throw new Error(problem);
      const { password, pin, role } = form;
      // Name and email lose their outer spaces, while the password and PIN go out exactly as
      // typed.
      const details = { name: form.name.trim(), email: form.email.trim(), role };
      if (!staff) return createStaff({ ...details, password, pin }, actorId);
      // Unlike creation, an edit also carries the proof of the actor. The id is returned by hand
      // so that onSaved gets one here too.
      await editStaff(staff.id, { ...details, password, pin }, actorId, proof.given);
      return staff.id;
    },
    { fallback: 'Terjadi kesalahan.', onDone: onSaved },
  );
  // Gives a text field its value and its change handler, to be spread into the markup. The role is
  // excluded because it is no free text.
  const field = (key: Exclude<keyof StaffFormValues, 'role'>) => ({
    value: form[key],
    onChange: (value: string) => setForm({ ...form, [key]: value }),
  });
  // The star marks the password and PIN as required for a new account only.
  const required = staff ? '' : ' *';

  return (
    <FormSheet
      size="small"
      title={staff ? 'Edit Staf' : 'Tambah Staf Baru'}
      saving={saving}
      onClose={onClose}
    >
      <TextField label="Nama *" autoComplete="off" {...field('name')} />
      <TextField
        label="Email *"
        type="email"
        inputMode="email"
        autoCapitalize="none"
        autoComplete="off"
        {...field('email')}
      />
      <RoleField
        staff={staff}
        actorId={actorId}
        role={form.role}
        onChange={(role) => setForm({ ...form, role })}
      />
      {staff && <p className="text-label text-tinta-2">Kosongkan password/PIN jika tidak ingin mengubah.</p>}
      <div className="grid grid-cols-1 gap-3 tegak:grid-cols-2">
        <PasswordField label={`Password${required}`} placeholder="Min. 8 karakter" {...field('password')} />
        <PasswordField label="Konfirmasi" {...field('passwordRepeated')} />
        <PinField label={`PIN 6 angka${required}`} {...field('pin')} />
        <PinField label="Konfirmasi PIN" {...field('pinRepeated')} />
      </div>
      <ActorVerificationField proof={proof} />
    </FormSheet>
  );
}

/**
 * The choice of role, limited by who is signed in and locked with a reason where it may not
 * change.
 */
function RoleField({
  staff,
  actorId,
  role,
  onChange,
}: {
  staff?: StaffMember;
  actorId: string;
  role: Role;
  onChange: (role: Role) => void;
}) {
  const byOwner = useAuthStore((state) => state.currentUser?.role === 'owner');
  // Anyone but an owner is offered only the roles they may manage.
  const options = byOwner
    ? ROLE_OPTIONS
    : ROLE_OPTIONS.filter(({ value }) => MANAGEABLE_ROLES.includes(value));
  // The order matters: an owner who opens their own account meets both conditions and gets the
  // message about their own role. Another owner's account gets the second one, and undefined
  // leaves the field open.
  const locked =
    byOwner && staff?.id === actorId
      ? 'Peran akun Anda sendiri tidak bisa diubah.'
      : staff?.role === 'owner'
        ? 'Peran akun owner tidak bisa diubah.'
        : undefined;
  return <SelectField label="Role" options={options} value={role} onChange={onChange} lockedBy={locked} />;
}

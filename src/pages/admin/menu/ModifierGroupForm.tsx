/*
 * Edits a draft of a modifier group in a sheet and saves it as a new group or over an existing
 * one. The draft starts as a copy of `start` and changes only through `change`; the caller's
 * object stays as it was. Checking and conversion to the stored shape wait until saving. Both ways
 * of saving yield the group's id, which goes to `onSaved` together with the draft.
 */
import { useState } from 'react';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { FormSheet } from '@/components/ui/FormSheet';
import { NumberField } from '@/components/ui/NumberField';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { createModifierGroup, updateModifierGroup } from '@/services/menu/modifiers';
import { useAuthStore } from '@/stores/auth.store';

export interface GroupForm {
  name: string;
  isRequired: boolean;
  /**
   * Kept as text, as is `max`, so that the field can be empty while typing. Saving converts it:
   * '2' becomes 2, and an empty field becomes 0.
   */
  min: string;
  max: string;
}

/**
 * Optional, with none to one option chosen.
 */
export const NEW_GROUP: GroupForm = { name: '', isRequired: false, min: '0', max: '1' };

/** A group's name and how many of its options are chosen. */
export function ModifierGroupForm({
  groupId,
  start,
  onClose,
  onSaved,
}: {
  /** None for a new group. */
  groupId?: string;
  start: GroupForm;
  onClose: () => void;
  /**
   * Gets the draft as it was typed: the name isn't trimmed, and the limits are still text.
   */
  onSaved: (form: GroupForm, id: string) => void;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  // `start` counts only when the sheet is mounted; a later change to it doesn't overwrite what has
  // been typed.
  const [form, setForm] = useState(start);
  const saving = useSave(
    async () => {
      const name = form.name.trim();
      if (!name) throw new Error('Nama grup wajib diisi.');
      const group = {
        name,
        is_required: form.isRequired ? 1 : 0,
        min_select: Number(form.min),
        max_select: Number(form.max),
      };
      if (!groupId) return createModifierGroup(group, userId);
      // The result of the update isn't used. The known id is returned instead, so that `onDone`
      // gets one here just as after creating.
      await updateModifierGroup(groupId, group, userId);
      return groupId;
    },
    { onDone: (id) => onSaved(form, id) },
  );
  // Merges into the latest draft, not the one of this render, so two changes in quick succession
  // both survive.
  const change = (changes: Partial<GroupForm>) => setForm((before) => ({ ...before, ...changes }));
  return (
    <FormSheet
      size="small"
      title={groupId ? 'Edit Grup Modifier' : 'Grup Modifier Baru'}
      saving={saving}
      onClose={onClose}
    >
      <TextField
        label="Nama grup"
        placeholder="Nama grup (mis. Level Pedas)"
        autoFocus
        autoComplete="off"
        value={form.name}
        onChange={(name) => change({ name })}
      />
      <ChoiceRow
        kind="checkbox"
        checked={form.isRequired}
        onSelect={() => change({ isRequired: !form.isRequired })}
      >
        Wajib dipilih
      </ChoiceRow>
      <div className="grid grid-cols-2 gap-3">
        <NumberField label="Min:" whole value={form.min} onChange={(min) => change({ min })} />
        <NumberField label="Max:" whole value={form.max} onChange={(max) => change({ max })} />
      </div>
    </FormSheet>
  );
}

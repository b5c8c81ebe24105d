/*
 * Form for creating a price level, with a name, an optional description and a choice between one
 * outlet and all of them. It keeps no text itself: every edit goes to the parent as a whole new
 * draft, and the parent decides what becomes of it on closing or saving. Saving checks and trims
 * the draft, then creates the level.
 */
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { FormSheet } from '@/components/ui/FormSheet';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { createPriceLevel } from '@/services/menu/price-level.service';

export interface LevelDraft {
  name: string;
  description: string;
  /**
   * A choice, not an id; the outlet's id is looked up at the moment of saving.
   */
  isForOutlet: boolean;
}

/**
 * Serves as both the first draft and the one after a save. It is shared, so edits must copy it, as
 * the spreads below do, and not write into it.
 */
export const EMPTY_LEVEL: LevelDraft = { name: '', description: '', isForOutlet: false };

export function PriceLevelForm({
  draft,
  onChange,
  outlet,
  userId,
  onClose,
  onSaved,
}: {
  draft: LevelDraft;
  onChange: (draft: LevelDraft) => void;
  outlet: { id: string; name: string } | null;
  userId: string;
  onClose: () => void;
  /**
   * Kept apart from onClose so that the parent can tell a finished draft from one that was merely
   * put aside.
   */
  onSaved: () => void;
}) {
  const saving = useSave(
    async () => {
      const name = draft.name.trim();
      if (!name) throw new Error('Nama level wajib diisi.');
      // A description of only spaces becomes null instead of an empty text. With the box unticked
      // outlet_id is null, which the list page shows as "Semua cabang".
      await createPriceLevel(
        {
          name,
          description: draft.description.trim() || null,
          outlet_id: draft.isForOutlet ? (outlet?.id ?? null) : null,
        },
        userId,
      );
    },
    { onDone: onSaved },
  );
  return (
    <FormSheet size="small" title="Harga Khusus Baru" saving={saving} onClose={onClose}>
      <TextField
        label="Nama level"
        placeholder="Nama level (mis. Member, VIP)"
        autoFocus
        autoComplete="off"
        value={draft.name}
        onChange={(name) => onChange({ ...draft, name })}
      />
      <TextField
        label="Deskripsi"
        placeholder="Deskripsi (opsional)"
        autoComplete="off"
        value={draft.description}
        onChange={(description) => onChange({ ...draft, description })}
      />
      <ChoiceRow
        kind="checkbox"
        checked={draft.isForOutlet}
        onSelect={() => onChange({ ...draft, isForOutlet: !draft.isForOutlet })}
      >
        Hanya untuk {outlet?.name ?? 'cabang ini'}
      </ChoiceRow>
      <p className="text-label text-tinta-2">Biarkan mati kalau daftar harga ini dipakai semua cabang.</p>
    </FormSheet>
  );
}

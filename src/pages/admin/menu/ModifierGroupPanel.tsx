/*
 * Shows one modifier group, adds and removes its options directly, and opens a dialog to edit or
 * remove the group itself. The group comes in as a prop and isn't copied, so a change becomes
 * visible when the caller passes newer data. Removing an option and removing the group share one
 * `act`, whose `busy` locks the remove buttons of the options.
 */
import { useState } from 'react';
import { OwnerDecides } from '@/components/OwnerDecides';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { DetailPanel } from '@/components/ui/DetailPanel';
import { useAct } from '@/components/use-act';
import type { ModifierGroupWithOptions } from '@/lib/menu/modifier-choice';
import {
  createModifierOption,
  deactivateModifierGroup,
  deactivateModifierOption,
} from '@/services/menu/modifiers';
import { useAuthStore } from '@/stores/auth.store';
import { ModifierGroupForm } from './ModifierGroupForm';
import { modifierRuleText } from './modifier-rule-text';
import { NewPricedName, PricedRow } from './PricedRows';

/** One group with its options, which change at once. */
export function ModifierGroupPanel({
  group,
  onClose,
}: {
  group: ModifierGroupWithOptions;
  onClose: () => void;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const { act, busy } = useAct();
  // One value for both dialogs, so they can't be open together.
  const [open, setOpen] = useState<'ubah' | 'hapus' | null>(null);
  // Closes only the dialog above the panel; `onClose` closes the panel itself.
  const close = () => setOpen(null);
  // An option's remove button acts without asking; only removing the whole group is confirmed
  // first. The edit form is mounted at each opening and gets the stored numbers in its own shape:
  // `is_required` 1 becomes true, and a `min_select` of 2 becomes '2'.
  return (
    <DetailPanel
      title={group.name}
      subtitle={modifierRuleText(group)}
      onClose={onClose}
      footer={
        <div className="grid grid-cols-2 gap-3">
          <Button className="text-bahaya" onClick={() => setOpen('hapus')}>
            Hapus
          </Button>
          <Button onClick={() => setOpen('ubah')}>Edit</Button>
        </div>
      }
    >
      {/* Beside this, the list says so already. */}
      <OwnerDecides className="lebar:hidden" />
      <ul>
        {group.options.map((option) => (
          <PricedRow
            key={option.id}
            name={option.name}
            price={option.price}
            busy={busy}
            onRemove={() => act(() => deactivateModifierOption(option.id))}
          />
        ))}
      </ul>
      <NewPricedName
        label="Nama opsi"
        placeholder="Nama opsi..."
        onAdd={(name, price) => createModifierOption(group.id, name, price, userId)}
      />
      {open === 'ubah' && (
        <ModifierGroupForm
          groupId={group.id}
          start={{
            name: group.name,
            isRequired: group.is_required === 1,
            min: String(group.min_select),
            max: String(group.max_select),
          }}
          onClose={close}
          onSaved={close}
        />
      )}
      {open === 'hapus' && (
        <ConfirmDialog
          danger
          title="Hapus modifier group ini?"
          message={group.name}
          confirmLabel="Hapus"
          onConfirm={() => {
            // The dialog goes away at once, but the panel closes only after the group has been
            // deactivated. If that fails, `then` doesn't run and the panel stays open on the
            // group.
            close();
            act(() => deactivateModifierGroup(group.id, userId).then(onClose));
          }}
          onCancel={close}
        />
      )}
    </DetailPanel>
  );
}

/*
 * Shows one named entry with a switch and a delete button. The caller passes the state and the
 * callbacks; just the open question is kept here.
 */
import { useState } from 'react';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { IconButton } from '@/components/ui/IconButton';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { TrashSign } from '@/components/ui/TrashSign';

/** An entry that can be switched off, and removed after asking. */
export function NamedRow({
  name,
  detail,
  isActive,
  busy,
  onToggle,
  question,
  warning,
  onDelete,
}: {
  name: string;
  detail: string;
  isActive: boolean;
  /**
   * Locks both the switch and the delete button while the caller's change runs.
   */
  busy: boolean;
  /**
   * Gets the wanted state, which the callers write as it is.
   */
  onToggle: (active: boolean) => void;
  question: string;
  warning: string;
  /**
   * Runs after the confirmation, not at the press of the bin.
   */
  onDelete: () => void;
}) {
  const [isAsking, setAsking] = useState(false);
  return (
    <li className="flex min-h-18 items-center gap-2 pr-2 pl-4 not-first:border-t not-first:border-garis">
      <div className="min-w-0 flex-1 py-2">
        <p className={`font-tegas wrap-anywhere ${isActive ? '' : 'text-tinta-2 line-through'}`}>{name}</p>
        <p className="text-label text-tinta-2">{detail}</p>
      </div>
      <span aria-hidden className="text-label text-tinta-2 max-tegak:hidden">
        {isActive ? 'Aktif' : 'Nonaktif'}
      </span>
      <ToggleSwitch
        label={`${name} aktif`}
        hideLabel
        checked={isActive}
        disabled={busy}
        onChange={onToggle}
      />
      <IconButton
        label={`Hapus ${name}`}
        icon={<TrashSign />}
        disabled={busy}
        onClick={() => setAsking(true)}
      />
      {isAsking && (
        <ConfirmDialog
          danger
          title={question}
          message={warning}
          confirmLabel="Hapus"
          onConfirm={() => {
            // The dialog goes first, since onDelete isn't awaited: the outcome is left to the
            // caller.
            setAsking(false);
            onDelete();
          }}
          onCancel={() => setAsking(false)}
        />
      )}
    </li>
  );
}

import { useId, useState, type ReactNode } from 'react';
import { useWayOut } from '@/components/use-way-out';
import { BottomSheet } from './BottomSheet';
import { Button } from './Button';
import { ConfirmDialog } from './ConfirmDialog';
import { leadsOn } from './lead-on';
import { ResultLine } from './ResultLine';

/**
 * Fields that are saved together, by the button at the right or by Enter in the last of them: a sheet on a phone, a
 * dialog on a tablet.
 */
export function FormSheet({
  title,
  subtitle,
  saveLabel = 'Simpan',
  busyLabel = 'Menyimpan...',
  closeLabel = 'Batal',
  disabled,
  saving,
  mayCancel,
  isChoice,
  danger,
  keepsTyped,
  size,
  note,
  result,
  onClose,
  children,
}: {
  title: ReactNode;
  subtitle?: ReactNode;
  saveLabel?: ReactNode;
  busyLabel?: string;
  closeLabel?: string;
  disabled?: boolean;
  /** What `useSave` returns. */
  saving: { save: () => void; busy: boolean; error: string | null };
  /** Also while it is being saved, which then ends for nothing. */
  mayCancel?: boolean;
  /** Chosen by tapping: the keyboard, which may be searching, saves nothing. */
  isChoice?: boolean;
  danger?: boolean;
  /** What was typed is there again when the form is next opened. */
  keepsTyped?: boolean;
  /** Small for a field or two, which are left without a question. */
  size?: 'small' | 'wide';
  /** What saving will do. */
  note?: ReactNode;
  /** What it comes to, in sight also above a keyboard. */
  result?: ReactNode;
  onClose: () => void;
  children: ReactNode;
}) {
  const id = useId();
  const mustWait = saving.busy && !mayCancel;
  const [isTyped, setTyped] = useState(false);
  const [isLeaving, setLeaving] = useState(false);
  const asks = isTyped && !keepsTyped && size !== 'small' && !saving.busy;
  const { isLocked, leave } = useWayOut(mustWait, asks ? () => setLeaving(true) : onClose);
  return (
    <BottomSheet
      isForm
      title={title}
      subtitle={subtitle}
      onClose={leave}
      busy={mustWait}
      size={size}
      footer={
        <div className="flex flex-wrap items-center gap-x-3 gap-y-2 pendek:*:min-h-12">
          <div className="min-h-0! basis-full empty:hidden">
            <ResultLine error={saving.error} />
          </div>
          {note && (
            <p className="basis-full text-label text-balance text-tinta-2 empty:hidden tegak:order-1 tegak:flex-1 pendek:hidden">
              {note}
            </p>
          )}
          {result && <div className="min-h-0! basis-full tegak:hidden rendah:hidden">{result}</div>}
          <Button disabled={isLocked} onClick={leave}>
            {closeLabel}
          </Button>
          <Button
            kind={danger ? 'hapus' : 'aksi'}
            {...(isChoice ? { onClick: saving.save } : { type: 'submit', form: id })}
            className="order-2 ml-auto max-tegak:flex-1 tegak:min-w-60"
            disabled={disabled}
            busy={saving.busy && busyLabel}
          >
            {saveLabel}
          </Button>
        </div>
      }
    >
      {isChoice ? (
        children
      ) : (
        <form
          id={id}
          noValidate
          className="flex flex-col gap-4"
          {...leadsOn}
          // A dialog that is opened from here tells up to this form what is typed and submitted there.
          onInput={({ currentTarget, target }) => {
            if (currentTarget.contains(target as Node)) setTyped(true);
          }}
          onSubmit={(event) => {
            if (event.target !== event.currentTarget) return;
            event.preventDefault();
            saving.save();
          }}
        >
          {children}
        </form>
      )}
      {isLeaving && (
        <ConfirmDialog
          danger
          title="Buang isian ini?"
          message="Yang Anda isi belum disimpan."
          confirmLabel="Ya, buang"
          onConfirm={onClose}
          onCancel={() => setLeaving(false)}
        />
      )}
    </BottomSheet>
  );
}

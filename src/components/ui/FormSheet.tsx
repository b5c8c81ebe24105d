import { useId, type ReactNode } from 'react';
import { BottomSheet } from './BottomSheet';
import { Button } from './Button';
import { ResultLine } from './ResultLine';

/** A sheet whose fields are saved together, by its button or by the keyboard's. */
export function FormSheet({
  title,
  subtitle,
  saveLabel = 'Simpan',
  busyLabel = 'Menyimpan...',
  closeLabel = 'Batal',
  disabled,
  saving,
  wide,
  note,
  onClose,
  children,
}: {
  title: ReactNode;
  subtitle?: ReactNode;
  saveLabel?: string;
  busyLabel?: string;
  closeLabel?: string;
  disabled?: boolean;
  /** What `useSave` returns. */
  saving: { save: () => void; busy: boolean; error: string | null };
  wide?: boolean;
  /** What saving will do. */
  note?: ReactNode;
  onClose: () => void;
  children: ReactNode;
}) {
  const id = useId();
  return (
    <BottomSheet
      title={title}
      subtitle={subtitle}
      closeLabel={closeLabel}
      onClose={onClose}
      busy={saving.busy}
      wide={wide}
      footer={
        <div className="flex flex-col gap-2">
          <ResultLine error={saving.error} />
          <div className={note ? 'flex flex-col gap-2 tegak:flex-row tegak:items-center tegak:gap-4' : ''}>
            {note && <p className="flex-1 text-label text-balance text-tinta-2 pendek:hidden">{note}</p>}
            <Button
              kind="aksi"
              type="submit"
              form={id}
              className={note ? 'ml-auto min-w-60 max-tegak:w-full' : 'w-full'}
              disabled={disabled}
              busy={saving.busy && busyLabel}
            >
              {saveLabel}
            </Button>
          </div>
        </div>
      }
    >
      <form
        id={id}
        noValidate
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          // The form of a dialog that is opened from here tells its own submit up to this one.
          if (event.target !== event.currentTarget) return;
          event.preventDefault();
          saving.save();
        }}
      >
        {children}
      </form>
    </BottomSheet>
  );
}

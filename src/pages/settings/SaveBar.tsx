import { Button } from '@/components/ui/Button';

/** Always in sight, so that nobody has to look for what went wrong further up. */
export function SaveBar({
  save,
  busy,
  error,
  saved,
  disabled,
}: {
  save: () => void;
  busy: boolean;
  error: string | null;
  saved: string | null;
  disabled?: boolean;
}) {
  return (
    <div className="flex flex-1 flex-col gap-3 tegak:flex-row tegak:items-center tegak:justify-end">
      <p role="alert" className="text-label font-tegas text-bahaya empty:hidden">
        {error}
      </p>
      <p role="status" className="text-label font-tegas text-baik empty:hidden">
        {error ? null : saved}
      </p>
      <Button
        kind="aksi"
        className="shrink-0"
        busy={busy && 'Menyimpan...'}
        disabled={disabled}
        onClick={save}
      >
        Simpan Pengaturan
      </Button>
    </div>
  );
}

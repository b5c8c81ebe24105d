import type { ReactNode } from 'react';
import { ResultLine } from '@/components/ResultLine';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';

/** Fields, how the last save went, and the button: the shape of every part of the account. */
export function AccountForm({
  label,
  complete,
  busy,
  error,
  success,
  onSubmit,
  note,
  children,
}: {
  label: string;
  complete: boolean;
  busy: boolean;
  error: string | null;
  success: string | false;
  onSubmit: () => void;
  note?: string;
  children: ReactNode;
}) {
  return (
    <Panel className="w-full max-w-120">
      <form
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          event.preventDefault();
          if (complete) onSubmit();
        }}
      >
        {children}
        <ResultLine error={error} success={success} />
        <Button kind="aksi" type="submit" disabled={!complete} busy={busy && 'Menyimpan...'}>
          {label}
        </Button>
        {note && <p className="text-label text-tinta-2">{note}</p>}
      </form>
    </Panel>
  );
}

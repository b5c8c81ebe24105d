/*
 * Wraps the fields a caller passes in a panel with a form, an add button and a line for the save
 * error.
 */
import type { ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { ResultLine } from '@/components/ui/ResultLine';

/** Above a list, for its next entry. */
export function AddPanel({
  title,
  isFilled,
  saving: { save, busy, error },
  className = 'flex',
  children,
}: {
  title: string;
  /**
   * Decided by the caller, who owns the fields; when false, the button is off and a submit saves
   * nothing.
   */
  isFilled: boolean;
  /** What `useSave` returns. */
  saving: { save: () => void; busy: boolean; error: string | null };
  /** How the fields stand beside the button. */
  className?: string;
  children: ReactNode;
}) {
  return (
    <Panel title={title}>
      <form
        noValidate
        className={`items-end gap-3 ${className}`}
        onSubmit={(event) => {
          // Otherwise the browser would send the form and reload the page.
          event.preventDefault();
          if (isFilled) save();
        }}
      >
        {children}
        <Button kind="aksi" size="sedang" type="submit" disabled={!isFilled || busy}>
          Tambah
        </Button>
      </form>
      <ResultLine error={error} />
    </Panel>
  );
}

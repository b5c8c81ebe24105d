import type { ReactNode } from 'react';
import { ResultLine } from '@/components/ui/ResultLine';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';

/** Fields, how the last save went, and the button; what to know about them stands beside or below. */
export function AccountForm({
  label,
  complete,
  busy,
  error,
  success,
  onSubmit,
  aside,
  asideFirst,
  children,
}: {
  label: string;
  complete: boolean;
  busy: boolean;
  error: string | null;
  success: string | false;
  onSubmit: () => void;
  aside: ReactNode;
  /** On a phone, where one stands below the other. */
  asideFirst?: boolean;
  children: ReactNode;
}) {
  return (
    <Panel className="grid items-start gap-4 tegak:grid-cols-2 tegak:gap-8">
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
      </form>
      <div
        className={`flex flex-col gap-3 text-label text-tinta-2 ${asideFirst ? 'order-first tegak:order-none' : ''}`}
      >
        {aside}
      </div>
    </Panel>
  );
}

import { useId, type ReactNode } from 'react';
import { Panel } from '@/components/ui/Panel';
import { SaveBar } from '@/components/ui/SaveBar';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';

/** Fields that are saved together; what to know about them stands beside or below. */
export function AccountForm({
  head,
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
  head: TabHead;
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
  const form = useId();
  return (
    <TabScreen
      head={head}
      footer={
        <SaveBar
          form={form}
          label={label}
          disabled={!complete}
          busy={busy}
          error={error}
          saved={success || null}
        />
      }
    >
      <Panel className="grid max-w-240 grid-cols-[minmax(0,1fr)] items-start gap-4 tegak:grid-cols-2 tegak:gap-8">
        <form
          id={form}
          className="flex flex-col gap-4"
          onSubmit={(event) => {
            event.preventDefault();
            if (complete) onSubmit();
          }}
        >
          {children}
        </form>
        <div
          className={`flex flex-col gap-3 text-label text-tinta-2 ${asideFirst ? 'order-first tegak:order-none' : ''}`}
        >
          {aside}
        </div>
      </Panel>
    </TabScreen>
  );
}

import type { ReactNode } from 'react';
import { Screen } from '@/components/ui/Screen';

/** What all tabs of a page have above them. */
export interface TabHead {
  tabs: ReactNode;
}

/** One tab of a page whose tabs each have a foot or a side panel of their own. */
export function TabScreen({
  head,
  footer,
  beside,
  children,
}: {
  head: TabHead;
  footer?: ReactNode;
  beside?: ReactNode;
  children: ReactNode;
}) {
  return (
    <Screen wide footer={footer} beside={beside}>
      {head.tabs}
      {children}
    </Screen>
  );
}

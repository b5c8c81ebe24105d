import type { ReactNode } from 'react';
import { Screen } from '@/components/ui/Screen';

/** What all tabs of a page have above them. */
export interface TabHead {
  tabs: ReactNode;
  /** Beside the title, unless a tab has something else there. */
  aside?: ReactNode;
  /** As for `Screen`, and for all tabs: these would move under the finger where only some have it above them. */
  ownerDecides?: boolean;
}

/** One tab of a page whose tabs each have a foot or a side panel of their own. */
export function TabScreen({
  head,
  aside = head.aside,
  footer,
  beside,
  children,
}: {
  head: TabHead;
  /** Beside the title, such as what takes the list out of the app. */
  aside?: ReactNode;
  footer?: ReactNode;
  beside?: ReactNode;
  children: ReactNode;
}) {
  return (
    <Screen wide aside={aside} footer={footer} beside={beside} ownerDecides={head.ownerDecides}>
      {head.tabs}
      {children}
    </Screen>
  );
}

/*
 * Sets the given tabs above the content in one wide screen with a fixed title, and passes the
 * optional footer and side panel through.
 */
import type { ReactNode } from 'react';
import { AllMenusButton } from '@/components/AllMenusButton';
import { Screen } from '@/components/ui/Screen';

/** The frame that all parts of the menu share. */
export function MenuScreen({
  tabs,
  footer,
  beside,
  children,
}: {
  tabs: ReactNode;
  footer?: ReactNode;
  beside?: ReactNode;
  children: ReactNode;
}) {
  return (
    <Screen title="Manajemen Menu" wide aside={<AllMenusButton />} footer={footer} beside={beside}>
      {tabs}
      {children}
    </Screen>
  );
}

import type { ReactNode } from 'react';
import { AllMenusButton } from '@/components/AllMenusButton';
import { Screen } from '@/components/ui/Screen';

/** The frame that all parts of the inventory share. */
export function InventoryScreen({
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
    <Screen title="Inventori" wide aside={<AllMenusButton />} footer={footer} beside={beside}>
      {tabs}
      {children}
    </Screen>
  );
}

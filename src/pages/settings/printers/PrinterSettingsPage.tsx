/*
 * Lays out this device's printer settings once the printers have been read. One reading feeds the
 * drawer, the three receipt-paper sections and the label section, so they agree on which printers
 * exist. The other panels take nothing from it, but wait for it too, since they are drawn inside
 * the same QueryView.
 */
import { useQuery } from '@tanstack/react-query';
import { Receipt } from 'lucide-react';
import { useNavigate } from 'react-router';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { Screen } from '@/components/ui/Screen';
import { pathOf } from '@/lib/shell/screens';
import { printersQuery } from '@/services/printing/printer.queries';
import { AfterPayment } from './AfterPayment';
import { CategoryRouting } from './CategoryRouting';
import { DrawerSettings } from './DrawerSettings';
import { LabelPrinterSection } from './LabelPrinterSection';
import { OutsideOrders } from './OutsideOrders';
import { PrinterRoleSection } from './PrinterRoleSection';

/** This device's printers, what they print, and when. */
export function PrinterSettingsPage() {
  const navigate = useNavigate();
  // The receipt-paper sections copy their draft settings from this result when they mount. A later
  // reading changes the printer they show, but not the settings being edited.
  const read = useQuery(printersQuery);
  return (
    <Screen
      aside={
        <Button
          size="sedang"
          icon={<Receipt className="size-5 shrink-0 max-tegak:hidden" aria-hidden />}
          onClick={() => void navigate(pathOf('receiptLook'))}
        >
          Tampilan struk
        </Button>
      }
    >
      <QueryView query={read}>
        {(printers) => (
          <>
            <AfterPayment />
            <DrawerSettings hasPrinter={printers.kasir !== null} />
            {(['kasir', 'dapur', 'bar'] as const).map((role) => (
              <PrinterRoleSection key={role} role={role} printers={printers} />
            ))}
            <LabelPrinterSection printers={printers} />
            <OutsideOrders />
            <CategoryRouting />
          </>
        )}
      </QueryView>
    </Screen>
  );
}

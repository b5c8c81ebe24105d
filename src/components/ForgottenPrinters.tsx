import { useQuery } from '@tanstack/react-query';
import { PRINTER_WORK } from '@/lib/printer-roles';
import { forgottenPrintersQuery } from '@/services/printing/printer.queries';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { recallPrinter } from '@/stores/recall-printer';
import { NoticeButton } from './ui/NoticeButton';
import { showToast } from './ui/Toast';
import { useTask } from './use-task';

/** Opens the browser's list for a printer that it has forgotten. What the kitchen is owed comes out then. */
export function ForgottenPrinters({ isBeside }: { isBeside: boolean }) {
  const { data: forgotten = [] } = useQuery(forgottenPrintersQuery);
  const { run } = useTask(() => recallPrinter(), {
    onDone: (isRecalled) => isRecalled && useKitchenPrintStore.getState().cetakTertunda(),
    onFailed: (text) => showToast(text, { failed: true }),
  });
  const [printer] = forgotten;
  return (
    printer && (
      <NoticeButton
        tone="bahaya"
        action="Pilih"
        count={isBeside ? forgotten.length : undefined}
        onClick={() => run()}
      >
        Browser melupakan printer {printer.device_name} (
        {printer.roles.map((role) => PRINTER_WORK[role]).join(', ')})
      </NoticeButton>
    )
  );
}

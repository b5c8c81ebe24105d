import { useEffect, useRef, useState } from 'react';
import { showToast } from '@/components/ui/Toast';
import { useTask } from '@/components/use-task';
import { getPrinterConfig } from '@/printing/printer-configs';
import { printShiftSummaryManual } from '@/services/printing/receipt-print.service';
import { recallPrinter } from '@/stores/recall-printer';

interface PrintNotice {
  isFailure: boolean;
  text: string;
}

/** The recap on paper. It comes by itself once, right after the drawer was closed. */
export function useRecapPrint(shiftId: string, isJustClosed: boolean) {
  const [notice, setNotice] = useState<PrintNotice | null>(null);
  const wasTried = useRef(false);
  const print = async (isAsked: boolean) => {
    if (isAsked) await recallPrinter(['kasir']);
    await printShiftSummaryManual(shiftId);
  };
  const { run, busy: isBusy } = useTask(print, {
    onDone: () => setNotice({ isFailure: false, text: 'Rekap shift sudah dicetak.' }),
    onFailed: (reason) => {
      const text = `Gagal cetak: ${reason}`;
      setNotice({ isFailure: true, text });
      showToast(text, { failed: true });
    },
  });

  useEffect(() => {
    if (!isJustClosed || wasTried.current) return;
    wasTried.current = true;
    getPrinterConfig('kasir').then(
      (printer) => {
        if (printer) return run(false);
        setNotice({
          isFailure: true,
          text: 'Printer kasir belum diatur, jadi rekap shift tidak dicetak. Atur di menu Printer lalu tekan Print.',
        });
      },
      () => undefined,
    );
  }, [isJustClosed, run]);

  return { notice, isBusy, print: () => run(true) };
}

import { useEffect, useRef, useState } from 'react';
import { showToast } from '@/components/ui/Toast';
import { messageOf } from '@/lib/message-of';
import { getPrinterConfig } from '@/printing/printer-configs';
import { printShiftSummaryManual } from '@/services/printing/receipt-print.service';

interface PrintNotice {
  isFailure: boolean;
  text: string;
}

/** The recap on paper. It comes by itself once, right after the drawer was closed. */
export function useRecapPrint(shiftId: string, isJustClosed: boolean) {
  const [notice, setNotice] = useState<PrintNotice | null>(null);
  const [isBusy, setBusy] = useState(false);
  const isPrinting = useRef(false);
  const wasTried = useRef(false);

  const print = async () => {
    if (isPrinting.current) return;
    isPrinting.current = true;
    setBusy(true);
    try {
      await printShiftSummaryManual(shiftId);
      setNotice({ isFailure: false, text: 'Rekap shift sudah dicetak.' });
    } catch (error) {
      const text = `Gagal cetak: ${messageOf(error)}`;
      setNotice({ isFailure: true, text });
      showToast(text, { failed: true });
    } finally {
      isPrinting.current = false;
      setBusy(false);
    }
  };

  const printByItself = useRef(print);
  useEffect(() => {
    if (!isJustClosed || wasTried.current) return;
    wasTried.current = true;
    getPrinterConfig('kasir').then(
      (printer) => {
        if (printer) return printByItself.current();
        setNotice({
          isFailure: true,
          text: 'Printer kasir belum diatur, jadi rekap shift tidak dicetak. Atur di menu Printer lalu tekan Print.',
        });
      },
      () => undefined,
    );
  }, [isJustClosed]);

  return { notice, isBusy, print };
}

import { CircleCheck, LoaderCircle, TriangleAlert } from 'lucide-react';
import type { ReceiptPrintState } from '@/stores/receipt-print.store';

const LOOKS = {
  mencetak: ['text-tinta-2', LoaderCircle],
  tercetak: ['text-baik', CircleCheck],
  'tanpa-printer': ['text-awas', TriangleAlert],
  gagal: ['text-bahaya', TriangleAlert],
} as const;

/** What became of the receipt. */
export function PrintStatusLine({
  state,
  isAutomatic,
}: {
  state: ReceiptPrintState | undefined;
  isAutomatic: boolean;
}) {
  if (!state) {
    return isAutomatic ? null : (
      <p className="text-label text-tinta-2">Cetak otomatis dimatikan di perangkat ini.</p>
    );
  }
  const [tone, Sign] = LOOKS[state.status];
  return (
    <p role="status" className={`flex items-start gap-2 text-label font-tegas ${tone}`}>
      <Sign
        className={`mt-0.5 size-5 shrink-0 ${state.status === 'mencetak' ? 'animate-spin' : ''}`}
        aria-hidden
      />
      <span className="min-w-0">{textOf(state)}</span>
    </p>
  );
}

function textOf(state: ReceiptPrintState): string {
  switch (state.status) {
    case 'mencetak':
      return 'Mencetak struk…';
    case 'tercetak':
      return 'Struk tercetak';
    case 'tanpa-printer':
      return 'Printer kasir belum diatur. Kirim struk lewat WhatsApp atau QR.';
    case 'gagal':
      return `Struk gagal dicetak: ${state.pesan}`;
  }
}

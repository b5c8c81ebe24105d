import { queryOptions } from '@tanstack/react-query';
import type { Tables } from '@/db/rows';
import { fromBase64 } from '@/lib/backup/base64';
import { drawQr } from '@/lib/money/gambar-qris';
import { files } from '@/platform/files';
import { openPrintWindow } from '@/platform/print-window';
import { alamatServerSah } from '@/services/central/server-address';

const WIDTH = 512;
const PNG_PREFIX = 'data:image/png;base64,';
const NO_PRINT_WINDOW =
  'Jendela cetak tidak bisa dibuka. Izinkan pop-up untuk Sorvena di browser, atau simpan gambarnya dengan Download.';

/** The code for the screen, and the address that it holds. */
export const tableQrQuery = (table: Pick<Tables['dining_tables'], 'id' | 'qr_token'>) =>
  queryOptions({
    queryKey: ['table-qr', table.id, table.qr_token],
    queryFn: async () => {
      const address = await tableOrderAddress(table);
      return { address, picture: await drawQr(address) };
    },
    retry: false,
  });

/** Where a table's guests order from their phones. Refuses until the server has given the table its code. */
export async function tableOrderAddress({
  qr_token,
}: Pick<Tables['dining_tables'], 'qr_token'>): Promise<string> {
  const origin = await alamatServerSah();
  if (origin && qr_token?.trim()) return urlPesanMeja(origin, qr_token);
  throw new Error(
    'Meja ini belum punya kode QR dari server. Sinkronkan dulu, atau buat dan cetak QR mejanya dari dasbor web (menu Meja).',
  );
}

export function urlPesanMeja(serverOrigin: string, token: string): string {
  return `${serverOrigin.trim().replace(/\/+$/, '')}/order/${encodeURIComponent(token.trim())}`;
}

/** A picture of the code that other apps can read; `drawQr` draws the one for the screen. */
export async function generateQRDataUrl(text: string): Promise<string> {
  const { toDataURL } = await import('qrcode');
  return toDataURL(text, { width: WIDTH, margin: 2, color: { dark: '#000000', light: '#FFFFFF' } });
}

/** A card to put on the table, as a page of its own. */
export async function generateQRPrintable(
  text: string,
  tableNumber: string,
  outletName: string,
): Promise<string> {
  const [table, outlet] = [tableNumber, outletName].map(asHtml);
  return `<!doctype html>
<html lang="id"><head><meta charset="utf-8"><title>QR Meja ${table}</title><style>
body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #fff; font-family: sans-serif; text-align: center }
p { margin: 8px; font-size: 12px; color: #595959 }
p.usaha { font-size: 14px }
h1 { margin: 8px; font-size: 22px }
img { width: 200px; height: 200px }
</style></head><body><main>
<p class="usaha">${outlet}</p><h1>Meja ${table}</h1>
<img src="${await generateQRDataUrl(text)}" alt="QR Scan Order">
<p>Scan untuk pesan langsung</p>
</main></body></html>`;
}

export async function saveTableQrPng(address: string, tableNumber: string): Promise<void> {
  const picture = fromBase64((await generateQRDataUrl(address)).slice(PNG_PREFIX.length));
  // A number like "A/1" must not lead into another folder.
  const name = `QR_Meja_${tableNumber.replace(/[/\\]/g, '_')}.png`;
  await files.write('documents', name, new Blob([picture], { type: 'image/png' }));
}

/** Must be called by the tap itself: later, browsers open no window. */
export async function printTableQr(
  address: string,
  tableNumber: string,
  outletName = 'Sorvena',
): Promise<void> {
  const page = openPrintWindow();
  if (!page) throw new Error(NO_PRINT_WINDOW);
  await page.print(await generateQRPrintable(address, tableNumber, outletName));
}

function asHtml(text: string): string {
  return text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);
}

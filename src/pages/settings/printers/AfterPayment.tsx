/*
 * Two switches for what happens with the receipt once a bill is paid. They keep no state: the
 * query gives their position, and a change goes through act to saveReceiptSwitch under the key of
 * that switch.
 */
import { useQuery } from '@tanstack/react-query';
import { Panel } from '@/components/ui/Panel';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { useAct } from '@/components/use-act';
import { saveReceiptSwitch } from '@/services/printing/printer-setup';
import { receiptSettingsQuery } from '@/services/printing/receipt.queries';

export function AfterPayment() {
  const { data: settings } = useQuery(receiptSettingsQuery);
  const { act } = useAct();
  // Until the settings are read there is nothing to show, rather than switches in a position that
  // may turn out wrong.
  if (!settings) return null;
  return (
    <Panel title="Setelah Pembayaran">
      <p className="text-label text-tinta-2">Berlaku untuk perangkat ini saja.</p>
      <ToggleSwitch
        label="Cetak struk otomatis"
        description="Matikan bila tamu biasanya menerima struk lewat WhatsApp atau QR."
        checked={settings.cetakOtomatis}
        onChange={(on) => act(() => saveReceiptSwitch('struk_cetak_otomatis', on))}
      />
      <ToggleSwitch
        label="QR dan tautan struk digital"
        description={
          settings.syncAktif
            ? 'Tamu memindai QR di layar kasir untuk menyimpan struknya.'
            : 'Butuh sinkronisasi ke pusat. Perangkat ini belum tersambung, jadi struk dikirim sebagai teks.'
        }
        checked={settings.linkDigitalDipilih}
        onChange={(on) => act(() => saveReceiptSwitch('struk_link_digital', on))}
      />
    </Panel>
  );
}

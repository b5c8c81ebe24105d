/*
 * Switches the cash drawer on for this device and lets somebody test it. The two actions have a
 * useSave each, so an error of the switch and the result of the test stand at their own places.
 * The switch shows what the query holds, not what was just pressed.
 */
import { useQuery } from '@tanstack/react-query';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { ResultLine } from '@/components/ui/ResultLine';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { useSave } from '@/components/use-save';
import { setDrawerConnected, testOpenDrawer } from '@/services/cash/cash-drawer.service';
import { drawerConnectedQuery } from '@/services/cash/drawer.queries';
import { useAuthStore } from '@/stores/auth.store';

/** A drawer whose cable is plugged into this device's receipt printer. */
export function DrawerSettings({ hasPrinter }: { hasPrinter: boolean }) {
  // May be undefined when nobody is signed in; the test button is disabled then.
  const userId = useAuthStore((state) => state.currentUser?.id);
  const { data: isConnected } = useQuery(drawerConnectedQuery);
  const connecting = useSave((on: boolean) => setDrawerConnected(on, userId ?? ''));
  const testing = useSave(async () => {
    // A failed test comes back as a result and does not throw. Throwing its message here makes
    // useSave show it as an error; otherwise the line below would say that the command was sent.
    const result = await testOpenDrawer(userId ?? '');
    if (result.status === 'gagal') throw new Error(result.pesan);
  });
  // Undefined is not yet read, while false is a real answer and must show the switch, turned off.
  if (isConnected === undefined) return null;
  return (
    <Panel title="Laci Uang">
      <p className="text-label text-tinta-2">
        Untuk laci yang kabelnya dicolok ke printer struk perangkat ini. Berlaku untuk perangkat ini saja.
      </p>
      <ToggleSwitch
        label="Printer struk tersambung ke laci uang"
        description="Bila aktif, laci terbuka saat menerima uang tunai dan tombol Buka laci tampil di kasir. Aturan kapan laci dibuka dan PIN atasan diatur owner di Pengaturan Outlet."
        checked={isConnected}
        onChange={connecting.save}
      />
      <ResultLine error={connecting.error} />
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2 py-2">
        <Button
          size="sedang"
          disabled={!hasPrinter || !userId}
          busy={testing.busy && 'Mengirim...'}
          onClick={() => testing.save()}
        >
          Uji buka laci
        </Button>
        {!hasPrinter && (
          <p className="text-label text-tinta-2">Atur printer kasir di bawah dulu, lalu uji laci.</p>
        )}
        <ResultLine
          error={testing.error}
          success={
            testing.done && 'Perintah terkirim. Bila laci tidak terbuka, periksa kabel laci di printer.'
          }
        />
      </div>
      <p className="text-kecil text-tinta-2">
        Berlaku untuk printer thermal yang memakai perintah ESC/POS, merek apa pun. Laci bawaan mesin kasir
        seperti Sunmi atau iMin belum bisa dibuka dari aplikasi ini.
      </p>
    </Panel>
  );
}

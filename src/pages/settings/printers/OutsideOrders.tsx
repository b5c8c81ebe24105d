/*
 * Shows two switches that decide whether this tablet prints orders stored elsewhere. Their checked
 * state is taken from the role query alone, while a flip goes out through one shared save that
 * carries the key of the switch and its new value. The panel keeps no copy of either setting.
 */
import { useQuery } from '@tanstack/react-query';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { useSave } from '@/components/use-save';
import {
  KOT_SWITCH_PUSAT_KEY,
  KOT_SWITCH_TABLET_KEY,
  setOutsideOrderSwitch,
  type KotSwitchKey,
} from '@/services/kitchen/printer-role';
import { kotRoleQuery } from '@/services/printing/printer.queries';

/** Whether this tablet prints for the kitchen what others have taken. */
export function OutsideOrders() {
  const { data: role } = useQuery(kotRoleQuery);
  // One saver serves both switches, so they share a busy state and an error line; the key in the
  // pair tells which setting is written.
  const turning = useSave(async ([key, on]: [KotSwitchKey, boolean]) => {
    const { ok, pesan } = await setOutsideOrderSwitch(key, on);
    // A refusal comes back as a value, not as an exception. Without this throw a refused switch
    // would count as saved and its message would be lost.
    if (!ok) throw new Error(pesan);
  });
  // Both switches read their state from the role, so nothing is drawn before it is there.
  if (!role) return null;
  return (
    <Panel title="Pesanan dari Luar Tablet Ini">
      <p className="pb-2 text-label text-tinta-2">
        Tablet mencetak ke dapur, bar dan printer label pesanan yang disimpannya sendiri. Pesanan dari tempat
        lain baru tercetak bila satu tablet ditunjuk di sini. Tiap outlet hanya punya satu tablet pencetak:
        mengaktifkannya di sini menggantikan tablet yang sebelumnya ditunjuk. Tablet itu harus hidup,
        tersambung internet dan punya printer dapur, bar atau label. Yang dicetak hanya pesanan yang dibuat
        sesudah pengaturan ini diaktifkan.
      </p>
      {turning.error && <Notice tone="bahaya">{turning.error}</Notice>}
      <ToggleSwitch
        label="Cetak pesanan QR meja dan Kasir web"
        description="Pesanan yang dibuat tamu lewat QR meja atau kasir lewat dasbor web."
        checked={role.setelan.dariPusat}
        onChange={(on) => turning.save([KOT_SWITCH_PUSAT_KEY, on])}
      />
      <ToggleSwitch
        label="Cetak pesanan dari tablet lain"
        description="Untuk tablet atau HP pelayan yang tidak punya printer dapur. Jangan aktifkan bila tablet lain sudah mencetak ke dapur sendiri."
        checked={role.setelan.dariTablet}
        onChange={(on) => turning.save([KOT_SWITCH_TABLET_KEY, on])}
      />
    </Panel>
  );
}

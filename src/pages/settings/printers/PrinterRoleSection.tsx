/*
 * Builds the settings panel of one receipt-paper role. usePrinterRole holds the draft settings;
 * each control hands change just its own field, and nothing is stored until a printer is chosen or
 * the settings are saved. The dialog that the hook returns must be drawn here, or neither the
 * picker nor the removal question would appear.
 */
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import type { KitchenStation } from '@/lib/printer-roles';
import type { Printers } from '@/services/printing/printer-setup';
import { PrinterIdentity } from './PrinterIdentity';
import { ROLE_TITLES } from './role-titles';
import { usePrinterRole } from './use-printer-role';

/** A printer with receipt paper. */
export function PrinterRoleSection({
  role: name,
  printers,
}: {
  role: 'kasir' | KitchenStation;
  printers: Printers;
}) {
  // The settings can be altered before there is a printer, because choosing one stores them along
  // with it. That is why the save button waits for a config but the controls don't.
  const role = usePrinterRole(name, printers);
  const { config, settings, change, save, dialog } = role;
  return (
    <Panel title={ROLE_TITLES[name]}>
      <div className="flex flex-col gap-3">
        <PrinterIdentity role={role} missing="Belum ada printer" />
        <div className="grid gap-x-6 gap-y-1 tegak:grid-cols-2">
          <div className="tegak:col-span-2">
            <p className="mb-1 text-label text-tinta-2">Lebar Kertas</p>
            <PaperWidthChoice value={settings.width} onChange={(width) => change({ width })} />
          </div>
          <ToggleSwitch
            label="Auto-cut setelah print"
            checked={settings.autoCut}
            onChange={(autoCut) => change({ autoCut })}
          />
          <ToggleSwitch
            label="Kirim per-chunk (lebih stabil)"
            checked={settings.chunkSend}
            onChange={(chunkSend) => change({ chunkSend })}
          />
        </div>
        {config && (
          <Button size="sedang" className="self-end" onClick={save}>
            Simpan Pengaturan
          </Button>
        )}
      </div>
      {dialog}
    </Panel>
  );
}

/**
 * The segments work with text ids and the setting is a number, so the width is converted both
 * ways. 80 becomes '80' and returns as 80; whatever isn't 80 falls to 58 in either direction.
 */
export function PaperWidthChoice({
  label = 'Lebar Kertas',
  value,
  onChange,
}: {
  label?: string;
  value: 58 | 80;
  onChange: (width: 58 | 80) => void;
}) {
  return (
    <SegmentedChoice
      label={label}
      value={value === 80 ? '80' : '58'}
      onChange={(width) => onChange(width === '80' ? 80 : 58)}
      options={[
        { id: '58', label: '58mm (32 karakter)' },
        { id: '80', label: '80mm (48 karakter)' },
      ]}
    />
  );
}

/*
 * Sets up the label printer: which device, what language it speaks, the size of the sticker and
 * which categories get one. The printer settings are held by usePrinterRole; each field hands its
 * change to change, and the save button stores them. The categories go another way: a press on one
 * is saved at once, without that button. The language decides which size fields are shown, paper
 * width for escpos and millimetres for the others.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { SelectField } from '@/components/ui/SelectField';
import { TextField } from '@/components/ui/TextField';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { useAct } from '@/components/use-act';
import type { LabelLanguage } from '@/lib/printer-roles';
import { DEFAULT_LABEL_SIZE, LABEL_SIZE_LIMITS, LABEL_SIZE_PRESETS } from '@/printing/label-programs';
import { setCategoryLabel } from '@/printing/printer-configs';
import { syncLabelBaseline } from '@/services/kitchen/label-baseline';
import { categoryPrintersQuery } from '@/services/printing/printer.queries';
import type { Printers, PrinterSettings } from '@/services/printing/printer-setup';
import { useAppStore } from '@/stores/app.store';
import { PrinterIdentity } from './PrinterIdentity';
import { PaperWidthChoice } from './PrinterRoleSection';
import { ROLE_TITLES } from './role-titles';
import { usePrinterRole } from './use-printer-role';

/**
 * The order here is the order of the radio buttons, and the Record type demands a hint for every
 * language.
 */
const LABEL_LANGUAGE_HINTS: Record<LabelLanguage, string> = {
  escpos: 'Printer struk dengan kertas stiker gulung',
  tspl: 'Printer label bercelah (Xprinter, Gprinter, HPRT dan sejenisnya)',
  zpl: 'Printer label Zebra',
};
/**
 * Each limit is a pair of least and most. Here they only fill the hint under the fields; what is
 * typed is passed on as it is.
 */
const [[leastWidth, mostWidth], [leastHeight, mostHeight]] = [
  LABEL_SIZE_LIMITS.lebarMm,
  LABEL_SIZE_LIMITS.tinggiMm,
];

/** A sticker for every cup or box. */
export function LabelPrinterSection({ printers }: { printers: Printers }) {
  const role = usePrinterRole('label', printers);
  // config is what decides whether the save button is there: without one the fields can be changed
  // but not stored from here.
  const { config, settings, change, save, dialog } = role;
  // Only governs the notice. A missing outlet counts as off, and the fields below can be used
  // either way.
  const isOn = useAppStore((state) => state.outlet?.cetak_label === 1);
  return (
    <Panel title={ROLE_TITLES.label}>
      <div className="flex flex-col gap-3">
        <p className="text-label text-tinta-2">
          Satu label untuk tiap cup atau kemasan, keluar bersamaan dengan kertas dapur. Hanya kategori yang
          dicentang di bawah yang dicetak labelnya.
        </p>
        {!isOn && (
          <Notice>
            Cetak label kemasan belum aktif untuk outlet ini. Aktifkan di dashboard menu Pengaturan atau di
            halaman Fitur Usaha.
          </Notice>
        )}
        <PrinterIdentity role={role} missing="Belum ada printer label" />
        <div role="radiogroup" aria-label="Jenis printer" className="flex flex-col gap-2">
          <p className="text-label text-tinta-2">Jenis printer</p>
          {(Object.keys(LABEL_LANGUAGE_HINTS) as LabelLanguage[]).map((bahasa) => (
            <ChoiceRow
              key={bahasa}
              kind="radio"
              checked={settings.bahasa === bahasa}
              onSelect={() => change({ bahasa })}
            >
              {LABEL_LANGUAGE_HINTS[bahasa]}
            </ChoiceRow>
          ))}
        </div>
        {settings.bahasa === 'escpos' ? (
          <>
            <div>
              <p className="mb-1 text-label text-tinta-2">Lebar kertas stiker</p>
              <PaperWidthChoice
                label="Lebar kertas stiker"
                value={settings.width}
                onChange={(width) => change({ width })}
              />
            </div>
            <ToggleSwitch
              label="Potong tiap label"
              checked={settings.autoCut}
              onChange={(autoCut) => change({ autoCut })}
            />
          </>
        ) : (
          <LabelSizeFields settings={settings} onChange={change} />
        )}
        <ToggleSwitch
          label="Kirim per-chunk (lebih stabil)"
          checked={settings.chunkSend}
          onChange={(chunkSend) => change({ chunkSend })}
        />
        {config && (
          <Button size="sedang" className="self-end" onClick={save}>
            Simpan Pengaturan
          </Button>
        )}
        <LabelledCategories />
      </div>
      {dialog}
    </Panel>
  );
}

/**
 * Two ways to the same numbers: the list sets width and height together, the fields one at a time.
 * Both read them from settings, so each follows the other.
 */
function LabelSizeFields({
  settings,
  onChange,
}: {
  settings: PrinterSettings;
  /**
   * Only what has changed is handed on, so a new width leaves the height and the gap alone.
   */
  onChange: (changes: Partial<PrinterSettings>) => void;
}) {
  const { lebarMm, tinggiMm, celahMm, dpi } = settings;
  // A new list at every render, so the push below does not touch the presets.
  const sizes: number[][] = LABEL_SIZE_PRESETS.map((preset) => [preset.lebarMm, preset.tinggiMm]);
  const isListed = sizes.some(([width, height]) => width === lebarMm && height === tinggiMm);
  // While somebody types, there may be no size.
  const isSize = lebarMm > 0 && tinggiMm > 0;
  // A select needs an option for its value. If 45 x 35 is typed and is no preset, it is added at
  // the end of the list. With an emptied width the size is no real one, and the value "NaNx35"
  // gets the option "Pilih ukuran" instead.
  if (!isListed && isSize) sizes.push([lebarMm, tinggiMm]);
  return (
    <>
      <SelectField
        label="Ukuran label"
        value={`${lebarMm}x${tinggiMm}`}
        options={[
          ...(isSize ? [] : [{ value: `${lebarMm}x${tinggiMm}`, label: 'Pilih ukuran' }]),
          ...sizes.map(([width, height]) => ({
            value: `${width}x${height}`,
            label: `${width} x ${height} mm`,
          })),
        ]}
        onChange={(size) => {
          // Undoes the text made for the options: "50x30" becomes 50 and 30. Those texts keep the
          // decimal point, so Number reads them without the comma handling of the fields.
          const [width, height] = size.split('x').map(Number);
          onChange({ lebarMm: width, tinggiMm: height });
        }}
      />
      <div className="grid grid-cols-3 gap-3">
        <MmField label="Lebar mm" value={lebarMm} onChange={(value) => onChange({ lebarMm: value })} />
        <MmField label="Tinggi mm" value={tinggiMm} onChange={(value) => onChange({ tinggiMm: value })} />
        <MmField label="Celah mm" value={celahMm} onChange={(value) => onChange({ celahMm: value })} />
      </div>
      <p className="text-kecil text-tinta-2">
        Lebar {leastWidth} sampai {mostWidth} mm, tinggi {leastHeight} sampai {mostHeight} mm. Isian di luar
        batas kembali ke {DEFAULT_LABEL_SIZE.lebarMm} x {DEFAULT_LABEL_SIZE.tinggiMm} mm.
      </p>
      <SelectField
        label="Resolusi printer"
        value={dpi === 300 ? '300' : '203'}
        options={[
          { value: '203', label: '203 dpi, yang paling umum' },
          { value: '300', label: '300 dpi' },
        ]}
        onChange={(value) => onChange({ dpi: value === '300' ? 300 : 203 })}
      />
    </>
  );
}

/** Keeps the comma that somebody is still typing behind, and follows a size chosen from the list. */
function MmField({
  label,
  value,
  onChange,
}: {
  /**
   * Also names the field for whoever uses it, so it carries the unit.
   */
  label: string;
  value: number;
  onChange: (value: number) => void;
}) {
  // The text is kept beside the number because the number forgets how it was written. "2," reads
  // as 2, the same as the value, so the comma stays and a 5 can follow. If 50 is then chosen from
  // the list, "2," no longer matches and the field shows 50.
  const [typed, setTyped] = useState(String(value).replace('.', ','));
  // Empty text has to be NaN, as Number would make it 0. The comparison below uses Object.is
  // because NaN is not equal to itself with ===: an emptied field would then show "NaN" instead of
  // staying empty.
  const read = (text: string) => (text.trim() ? Number(text.replace(',', '.')) : Number.NaN);
  return (
    <TextField
      label={label}
      inputMode="decimal"
      autoComplete="off"
      value={Object.is(read(typed), value) ? typed : String(value).replace('.', ',')}
      onChange={(text) => {
        // The text stays here and only the number goes up. Both are set in the same event, so the
        // comparison above sees them together.
        setTyped(text);
        onChange(read(text));
      }}
    />
  );
}

/**
 * One checkbox for each category, drawn from the query and not from the settings above. When no
 * box is ticked, a line explains that no label will come out yet.
 */
function LabelledCategories() {
  // Null while the store has no outlet; it is handed on like that.
  const outletId = useAppStore((state) => state.outlet?.id ?? null);
  const { data: categories = [] } = useQuery(categoryPrintersQuery);
  const { act } = useAct();
  // Without categories, or before they are read, the whole group is left out, along with the line
  // about nothing being ticked.
  if (categories.length === 0) return null;
  // Takes the new state, not the present one: the row passes the opposite of hasLabels.
  const toggle = async (id: string, on: boolean) => {
    await setCategoryLabel(id, on);
    // Only after the category is saved. If saving throws, this is not reached and act gets the
    // error.
    await syncLabelBaseline(outletId);
  };
  return (
    <div role="group" aria-label="Kategori yang dicetak labelnya">
      <p className="mb-2 text-label text-tinta-2">Kategori yang dicetak labelnya</p>
      <div className="grid gap-2 tegak:grid-cols-2">
        {categories.map(({ id, name, hasLabels }) => (
          <ChoiceRow
            key={id}
            kind="checkbox"
            checked={hasLabels}
            onSelect={() => act(() => toggle(id, !hasLabels))}
          >
            <span className="sr-only">Label untuk </span>
            {name}
          </ChoiceRow>
        ))}
      </div>
      {!categories.some(({ hasLabels }) => hasLabels) && (
        <p className="mt-2 text-label text-tinta-2">
          Belum ada kategori yang dicentang. Label baru keluar sesudah kategorinya dicentang.
        </p>
      )}
    </div>
  );
}

/*
 * Draws the fields for a receipt's texts, title, template, lines and footer. The values come from
 * look, and each edit leaves through onChange as a partial change for the page to merge. Header
 * fields and line switches are built from tables of column names, where the column is both the
 * source of the value and the key of the change. The title panel also keeps state, for a choice
 * that the title alone can't express.
 */
import { useState } from 'react';
import { Panel } from '@/components/ui/Panel';
import { SelectField } from '@/components/ui/SelectField';
import { TextArea, TextField } from '@/components/ui/TextField';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { FOOTER_LINES, RECEIPT_TITLE_OPTIONS, type Outlet, type ReceiptLook } from './receipt-look';
import { TemplateChoice } from './TemplateChoice';

interface LookProps {
  outlet: Outlet;
  look: ReceiptLook;
  /**
   * The reason shown when the fields are locked; leaving it out opens them. The switches only look
   * at whether it is there.
   */
  lockedBy?: string;
  /**
   * Carries just the fields that changed. The caller must merge them into its earlier changes, or
   * those would be lost.
   */
  onChange: (changes: Partial<ReceiptLook>) => void;
}

/**
 * Column, label and example of each field. The const assertion keeps the columns as literal types,
 * which lets look[column] be type-checked.
 */
const HEADER_FIELDS = [
  ['receipt_business_name', 'Nama Bisnis', ''],
  ['receipt_tagline', 'Tagline / Slogan', 'Tempat Nongkrong Asik'],
  ['receipt_instagram', 'Instagram', '@kafesenja'],
  ['receipt_website', 'Website', 'kafesenja.example'],
  ['receipt_npwp', 'NPWP', '01.234.567.8-901.000'],
] as const;

/**
 * These settings are numbers: 0 hides a line and any other value, a missing one included, shows
 * it. The switches write back 1 or 0.
 */
const SHOWN_LINES = [
  ['receipt_show_service', 'Service charge'],
  ['receipt_show_tax', 'Pajak'],
  ['receipt_show_rounding', 'Pembulatan (rounding)'],
  ['receipt_show_cashier', 'Nama kasir'],
  ['receipt_show_table', 'Nomor meja / mode order'],
  ['receipt_show_order_number', 'Nomor order'],
] as const;

export function LookFields(props: LookProps) {
  const { outlet, look, lockedBy, onChange } = props;
  // A missing footer is edited as empty text. On the way back only the first FOOTER_LINES lines
  // are kept, so a longer paste loses its end.
  const footer = look.receipt_footer ?? '';
  // Empty text needs its own case, because splitting it gives one empty line and the hint would
  // count 1. A line break at the end does count the empty line after it.
  const footerLines = footer ? footer.split('\n').length : 0;
  return (
    <>
      <Panel title="Header Struk">
        <div className="grid gap-x-4 gap-y-3 tegak:grid-cols-2">
          {HEADER_FIELDS.map(([column, label, example]) => (
            <TextField
              key={column}
              label={label}
              // Without a name of its own, the receipt carries the outlet's.
              placeholder={outlet.name}
              example={example}
              lockedBy={lockedBy}
              value={look[column] ?? ''}
              onChange={(text) => onChange({ [column]: text })}
            />
          ))}
        </div>
      </Panel>
      <TitlePanel {...props} />
      <TemplateChoice {...props} />
      <Panel title="Tampilkan di Struk">
        <div className="grid gap-x-8 tegak:grid-cols-2">
          {SHOWN_LINES.map(([column, label]) => (
            <ToggleSwitch
              key={column}
              label={label}
              checked={look[column] !== 0}
              disabled={Boolean(lockedBy)}
              onChange={(on) => onChange({ [column]: on ? 1 : 0 })}
            />
          ))}
        </div>
      </Panel>
      <Panel title="Footer Custom">
        <TextArea
          label="Footer Custom"
          hideLabel
          example="Terima kasih atas kunjungan Anda!"
          lockedBy={lockedBy}
          hint={`Maks ${FOOTER_LINES} baris · ${footerLines}/${FOOTER_LINES} baris`}
          value={footer}
          onChange={(text) =>
            onChange({ receipt_footer: text.split('\n').slice(0, FOOTER_LINES).join('\n') })
          }
        />
        <p className="mt-3 text-kecil text-tinta-2">
          Baris &quot;-- Powered by Sorvena --&quot; selalu tampil di struk sebagai bagian dari layanan
          Sorvena.
        </p>
      </Panel>
    </>
  );
}

/**
 * An entry in the list of titles, not a title: picking it sets the title to empty text.
 */
const CUSTOM = 'CUSTOM';

/**
 * Right after the custom entry is picked the title is empty, which would otherwise select the
 * first option and hide the text field. isCustom keeps the field open, even when the typed text
 * happens to equal an option.
 */
function TitlePanel({ look, lockedBy, onChange }: LookProps) {
  const title = look.receipt_title;
  const known = RECEIPT_TITLE_OPTIONS.find((option) => option === title);
  // Worked out on mount only, so the page has to mount the fields anew for a reset to clear it.
  const [isCustom, setCustom] = useState(!known && title !== '');
  // An unlisted title shows as custom, also when it arrives after mounting. A listed one shows as
  // itself, and an empty one as the first option unless custom was picked.
  const choice = isCustom || (!known && title) ? CUSTOM : (known ?? RECEIPT_TITLE_OPTIONS[0]);
  return (
    <Panel title="Judul Struk">
      <div className="grid gap-x-4 gap-y-3 tegak:grid-cols-2">
        <SelectField
          label="Judul Struk"
          hideLabel
          lockedBy={lockedBy}
          value={choice}
          options={[...RECEIPT_TITLE_OPTIONS, CUSTOM].map((option) => ({ value: option, label: option }))}
          onChange={(option) => {
            setCustom(option === CUSTOM);
            onChange({ receipt_title: option === CUSTOM ? '' : option });
          }}
        />
        {choice === CUSTOM && (
          <TextField
            label="Judul struk custom"
            hideLabel
            placeholder="Judul struk custom"
            lockedBy={lockedBy}
            value={title}
            onChange={(text) => onChange({ receipt_title: text })}
          />
        )}
      </div>
    </Panel>
  );
}

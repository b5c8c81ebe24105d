/*
 * Offers the receipt templates as a radio group and shows under each one the item lines it would
 * print. Each example comes from templateExample, which lays out a sample receipt with the look
 * passed in, so the examples follow the look as the parent changes it. Choosing a template only
 * reports a one-column change through onChange; the look itself is held by the parent.
 */
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { Panel } from '@/components/ui/Panel';
import { RECEIPT_TEMPLATES, RECEIPT_TEMPLATE_INFO, receiptTemplateOrDefault } from '@/printing/receipt-items';
import { templateExample, type Outlet, type ReceiptLook } from './receipt-look';

/** The ways to print the dishes, each shown as it comes out. */
export function TemplateChoice({
  outlet,
  look,
  lockedBy,
  onChange,
}: {
  outlet: Outlet;
  look: ReceiptLook;
  /**
   * Any non-empty text disables the choices; the text itself is not shown here.
   */
  lockedBy?: string;
  onChange: (changes: Partial<ReceiptLook>) => void;
}) {
  // The fallback is applied before the comparison below, so that it isn't made against the raw
  // column value.
  const chosen = receiptTemplateOrDefault(look.receipt_template);
  return (
    <Panel title="Tata Letak Baris Barang">
      <p className="pb-3 text-label text-tinta-2">
        Contoh di tiap pilihan dibuat dari mesin cetak yang sama, jadi persis seperti yang keluar di kertas
        58mm.
      </p>
      <div role="radiogroup" aria-label="Template baris barang" className="grid gap-3 tegak:grid-cols-2">
        {RECEIPT_TEMPLATES.map((template) => {
          const { name, description } = RECEIPT_TEMPLATE_INFO[template];
          return (
            <ChoiceRow
              key={template}
              kind="radio"
              checked={template === chosen}
              disabled={Boolean(lockedBy)}
              onSelect={() => onChange({ receipt_template: template })}
            >
              <span className="block font-tebal">{name}</span>
              <span className="block text-label font-biasa text-tinta-2">{description}</span>
              <span className="mt-2 block w-fit max-w-full overflow-x-auto rounded-tanda bg-alas-kode p-2 font-mono text-kecil leading-4.5 font-biasa whitespace-pre text-pada-alas-kode">
                {templateExample(outlet, look, template)}
              </span>
            </ChoiceRow>
          );
        })}
      </div>
    </Panel>
  );
}

import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { Panel } from '@/components/ui/Panel';
import { TextField } from '@/components/ui/TextField';
import { PAYMENT_METHODS, type Outlet, type OutletSectionProps } from './outlet-form';
import { OutletQris } from './OutletQris';
import type { useOutletQris } from './use-outlet-qris';

export interface PaymentsProps extends OutletSectionProps {
  outlet: Outlet;
  qris: ReturnType<typeof useOutletQris>;
}

/** How guests may pay here, and what they need for it. */
export function OutletPayments(props: PaymentsProps) {
  const { form, lockedBy, change } = props;
  return (
    <Panel title="Metode Pembayaran">
      <div className="flex flex-col gap-4">
        <div className="grid gap-2 tegak:grid-cols-2 lebar:grid-cols-3">
          {PAYMENT_METHODS.map(({ key, label }) => (
            <ChoiceRow
              key={key}
              kind="checkbox"
              checked={form[key]}
              disabled={Boolean(lockedBy)}
              onSelect={() => change({ [key]: !form[key] })}
            >
              {label}
            </ChoiceRow>
          ))}
        </div>
        {form.payment_qris && <OutletQris {...props} />}
        {form.payment_transfer && (
          <fieldset className="border-t border-garis pt-4">
            <legend className="float-left mb-2 w-full font-tebal">Info Rekening Transfer:</legend>
            <div className="clear-both grid gap-4 tegak:grid-cols-3">
              <TextField
                lockedBy={lockedBy}
                label="Nama bank"
                example="BCA, Mandiri"
                value={form.bankName}
                onChange={(bankName) => change({ bankName })}
              />
              <TextField
                lockedBy={lockedBy}
                label="Nomor rekening"
                inputMode="numeric"
                value={form.accountNumber}
                onChange={(accountNumber) => change({ accountNumber })}
              />
              <TextField
                lockedBy={lockedBy}
                label="Nama pemilik rekening"
                value={form.accountName}
                onChange={(accountName) => change({ accountName })}
              />
            </div>
          </fieldset>
        )}
      </div>
    </Panel>
  );
}

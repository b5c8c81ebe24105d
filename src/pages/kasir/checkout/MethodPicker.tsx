import { Notice } from '@/components/ui/Notice';
import { SelectField } from '@/components/ui/SelectField';
import type { PaymentKind } from '@/lib/money/payment-methods';
import type { usePaymentWay } from './use-payment-way';

export function MethodPicker({
  way: { kind, namedId, methods, named, required, choose },
  isStoring,
}: {
  way: ReturnType<typeof usePaymentWay>;
  isStoring: boolean;
}) {
  const providers = named.filter(({ settlement_type }) => settlement_type === kind);
  return (
    <>
      <p className="text-label font-tegas text-tinta-2 padat:hidden">Metode bayar</p>
      <div className={`grid gap-2 ${columnsFor(methods.length)}`} role="radiogroup" aria-label="Metode bayar">
        {methods.map((method) => (
          <button
            key={method.kind}
            type="button"
            role="radio"
            aria-checked={kind === method.kind}
            disabled={isStoring || required !== null}
            onClick={() => choose(method.kind)}
            className={`flex min-h-14 items-center gap-3 rounded-tombol px-4 leading-5 max-tegak:gap-1.5 max-tegak:px-2 max-tegak:text-label ceper:min-h-12 ceper:gap-1! ceper:px-1.5! ceper:text-label lebar:padat:gap-2 lebar:padat:px-3 lebar:padat:text-label text-left font-tebal inset-shadow-tuts ${kind === method.kind ? 'bg-pilih text-pada-pilih' : 'inset-ring inset-ring-garis-kuat disabled:opacity-50'}`}
          >
            <method.Icon className="size-5.5 shrink-0" aria-hidden />
            {method.label}
          </button>
        ))}
      </div>
      {required && (
        <Notice>
          Pesanan {required.partner} dibayar lewat {required.name}. Uangnya masuk ke saldo aplikasi, bukan ke
          laci.
        </Notice>
      )}
      {!required && named.length > 0 && (
        <div className="tanpa-gulir flex gap-2 overflow-x-auto" aria-label="Penyedia">
          {named.map(({ id, name, settlement_type }) => (
            <button
              key={id}
              type="button"
              aria-pressed={namedId === id}
              disabled={isStoring}
              onClick={() => choose(settlement_type as PaymentKind, id)}
              className={`min-h-12 shrink-0 rounded-tombol px-4 text-label font-tegas ${namedId === id ? 'bg-pilih text-pada-pilih' : 'inset-ring inset-ring-garis-kuat'}`}
            >
              {name}
            </button>
          ))}
        </div>
      )}
      {!required && kind && providers.length > 0 && (
        <SelectField
          label="Penyedia / rekening"
          value={namedId ?? ''}
          disabled={isStoring}
          options={[
            { value: '', label: '— Tidak dirinci —' },
            ...providers.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          onChange={(id) => choose(kind, id || null)}
        />
      )}
    </>
  );
}

/** Low windows have room for two rows, unless half of a small phone's width is too narrow for the names. */
function columnsFor(count: number): string {
  if (count === 3) return 'grid-cols-3';
  return count === 4
    ? 'grid-cols-2'
    : 'grid-cols-2 max-tegak:ceper:grid-cols-3 min-[720px]:ceper:grid-cols-3 lebar:padat:grid-cols-3';
}

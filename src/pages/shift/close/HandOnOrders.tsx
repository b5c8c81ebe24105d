import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { TextField } from '@/components/ui/TextField';
import { UnpaidOrdersList } from '@/components/UnpaidOrders';
import type { ClosingForm } from './use-close-shift';

const MAX_REASON_LENGTH = 200;

/** Bills that nobody has paid: they are settled now, or the next cashier answers for them. */
export function HandOnOrders({ form }: { form: ClosingForm }) {
  const { orders, needsSuperiorToHandOn, handsOn, setHandsOn, reason, answer } = form;
  return (
    <section className="flex flex-col gap-3 rounded-kartu bg-awas-muda p-4">
      <div>
        <h2 className="text-judul font-tebal text-awas">Pesanan belum dibayar</h2>
        <p className="mt-1 text-label">
          Selesaikan pembayarannya atau batalkan pesanannya sebelum menutup shift. Bila memang harus
          dilanjutkan kasir berikutnya, pesanan bisa diwariskan
          {needsSuperiorToHandOn ? ' dengan persetujuan owner atau manajer' : ' dengan menulis alasannya'}.
        </p>
      </div>
      <UnpaidOrdersList orders={orders} />
      <div
        data-kolom="warisan"
        className={`flex flex-col gap-2 rounded-tombol bg-kertas ${handsOn ? 'pb-3' : ''}`}
      >
        <ChoiceRow kind="checkbox" checked={handsOn} onSelect={() => setHandsOn(!handsOn)}>
          Wariskan ke shift berikutnya. {needsSuperiorToHandOn && 'Perlu PIN owner atau manajer. '}
          Daftarnya tercetak di rekap shift dan tercatat atas nama Anda sampai kasir berikutnya menerimanya.
        </ChoiceRow>
        {handsOn && (
          <div className="px-4">
            <TextField
              data-kolom="alasan"
              label="Alasan"
              placeholder="Alasan, misalnya tamu meja 5 masih makan"
              maxLength={MAX_REASON_LENGTH}
              value={reason}
              onChange={(text) => answer({ reason: text })}
            />
          </div>
        )}
      </div>
    </section>
  );
}

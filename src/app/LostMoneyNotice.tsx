import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { useAuthStore } from '@/stores/auth.store';
import { useLostMoney, type LostMoney } from '@/stores/kept-sale';

/** Whoever comes after them must know what guests have paid. */
export function LostMoneyNotice() {
  const { unread } = useLostMoney();
  const isLocked = useAuthStore((state) => state.isLocked);
  if (unread.length === 0 || isLocked) return null;
  return (
    <ModalDialog
      aboveSheets
      title="Pembayaran yang belum tersimpan"
      message="Layar bayar tertutup sebelum penjualannya tersimpan."
      footer={
        <Button kind="aksi" onClick={() => useLostMoney.setState({ unread: [] })}>
          Mengerti
        </Button>
      }
    >
      {unread.map((lost) => (
        <Lost key={lost.by} {...lost} />
      ))}
    </ModalDialog>
  );
}

function Lost({
  taken,
  maybePaid,
  by,
  sale,
  why = 'Periksa uangnya, lalu catat lagi penjualannya atau kembalikan uangnya.',
}: LostMoney) {
  return (
    <section className="flex flex-col gap-1 [section+&]:mt-4">
      <div className="mb-1 flex flex-col gap-2 rounded-tombol bg-awas-muda p-4 text-awas">
        {taken > 0 && <Figure label="Sudah diterima" value={taken} />}
        {maybePaid > 0 && <Figure label="Mungkin dibayar" value={maybePaid} />}
      </div>
      <p className="text-label">{sale}</p>
      <p className="text-label text-tinta-2">{by}</p>
      <p className="mt-2">{why}</p>
    </section>
  );
}

function Figure({ label, value }: { label: string; value: number }) {
  return (
    <p className="flex flex-wrap items-baseline justify-between gap-x-3">
      <span className="font-tegas">{label}</span>
      <Amount value={value} size="uang" className="ml-auto" />
    </p>
  );
}

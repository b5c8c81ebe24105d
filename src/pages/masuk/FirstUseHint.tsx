import { useQuery } from '@tanstack/react-query';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { buildSettings } from '@/config/build-settings';
import { readFirstUseHint, type FirstUseHint as Hint } from '@/services/accounts/login-help.service';
import { isUnusedDataDeleted } from '@/services/device/unused-data';

type Fill = (email: string, password: string) => void;

export function FirstUseHint({ onFill }: { onFill: Fill }) {
  const hint = useQuery({ queryKey: ['first-use-hint'], queryFn: readFirstUseHint, gcTime: 0 });
  return hint.data ? <FirstUseHintCard {...hint.data} onFill={onFill} /> : null;
}

function FirstUseHintCard({ email, password, tersambung, onFill }: Hint & { onFill: Fill }) {
  return (
    // Whoever types a PIN has a way in; the keys would move once this goes.
    <section className="flex flex-col gap-3 rounded-kartu bg-info-muda p-4 text-label group-has-data-pin/pintu:hidden">
      {isUnusedDataDeleted() && (
        <Notice tone="awas">
          Pasang dulu Sorvena: ketuk Bagikan, lalu Tambah ke Layar Utama, dan buka dari ikonnya. Tanpa itu,
          iPhone dan iPad menghapus semua penjualan bila Sorvena 7 hari tidak dibuka.
        </Notice>
      )}
      <h2 className="font-tebal text-info">Pertama kali memakai tablet ini?</h2>
      <p>
        Masuk sebagai owner dengan akun bawaan berikut. Tablet lalu meminta sandi dan PIN baru untuk owner.
        Akun manajer bawaan diberi sandi dan PIN baru atau dinonaktifkan. Akun kasir bawaan diberi PIN baru
        atau dinonaktifkan. Kasir masuk dengan PIN baru dari owner.
      </p>
      <div className="flex flex-wrap items-center justify-between gap-3">
        <p className="min-w-0 break-words">
          <span className="block text-kecil">Tab Owner / Manager</span>
          <strong className="block font-tebal">{email}</strong>
          sandi <strong className="font-tebal">{password}</strong>
        </p>
        <Button size="sedang" onClick={() => onFill(email, password)}>
          Isi otomatis
        </Button>
      </div>
      {tersambung && (
        <p>
          Tablet ini tersambung ke pusat. Owner diminta memverifikasi akun {buildSettings.dashboardUrl}{' '}
          sebelum membuat sandi baru.
        </p>
      )}
    </section>
  );
}

import { LoaderCircle } from 'lucide-react';
import type { ButtonHTMLAttributes, ReactNode } from 'react';

const KINDS = {
  /** The one next step of the screen. */
  aksi: 'bg-aksi text-pada-aksi font-tebal inset-shadow-tuts active:inset-shadow-none active:brightness-92',
  /** A card's own next step, where the screen's is another. */
  lanjut: 'bg-baik-muda text-baik font-tebal inset-shadow-tuts active:inset-shadow-none',
  garis: 'bg-kertas font-tebal inset-ring inset-ring-garis-kuat inset-shadow-tuts active:inset-shadow-none',
  polos: 'font-tegas active:bg-baki',
  /** Deletes, or can't be taken back. */
  hapus: 'bg-bahaya text-pada-bahaya font-tebal inset-shadow-tuts active:inset-shadow-none',
} as const;

const SIZES = {
  sedang: 'min-h-12 px-4 text-label',
  biasa: 'min-h-14 px-5 text-isi',
  utama: 'min-h-18 px-5 text-judul',
} as const;

interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  kind?: keyof typeof KINDS;
  size?: keyof typeof SIZES;
  /** What runs now, shown in place of the label; the button can't be pressed meanwhile. */
  busy?: string | false;
  icon?: ReactNode;
}

export function Button({
  kind = 'garis',
  size = 'biasa',
  busy = false,
  icon,
  className = '',
  disabled,
  children,
  ...rest
}: ButtonProps) {
  const idle = disabled && !busy;
  const look = idle ? 'bg-baki text-tinta-2 font-tegas inset-ring inset-ring-garis' : KINDS[kind];
  return (
    <button
      type="button"
      disabled={disabled || Boolean(busy)}
      aria-busy={busy ? true : undefined}
      className={`inline-flex items-center justify-center gap-2 rounded-tombol text-center select-none enabled:active:translate-y-0.5 ${SIZES[size]} ${look} ${className}`}
      {...rest}
    >
      {busy ? <LoaderCircle className="size-5.5 shrink-0 animate-spin" aria-hidden /> : icon}
      {busy || children}
    </button>
  );
}

import type { ButtonHTMLAttributes, ReactNode } from 'react';

interface IconButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  /** Said by screen readers, and shown when the pointer rests. */
  label: string;
  icon: ReactNode;
  pressed?: boolean;
}

export function IconButton({ label, icon, pressed, className = '', ...rest }: IconButtonProps) {
  const look = pressed ? 'bg-pilih-muda text-tinta' : 'text-tinta active:bg-baki disabled:text-tinta-2';
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={pressed}
      title={label}
      className={`grid size-12 shrink-0 place-items-center rounded-tombol [&_svg]:size-5.5 ${look} ${className}`}
      {...rest}
    >
      {icon}
    </button>
  );
}

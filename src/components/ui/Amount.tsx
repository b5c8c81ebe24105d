import { Fragment } from 'react';
import { formatRupiah } from '@/lib/money/money';

const SIZES = {
  baris: 'text-label font-tegas',
  isi: 'text-isi font-tegas',
  judul: 'text-judul font-tebal',
  uang: 'text-uang font-tebal tracking-tight',
  besar: 'text-uang-besar font-tebal tracking-tight',
} as const;

/** Where letters are set larger than the place allows, such an amount breaks at its dots: a lost digit is another sum. */
const BREAKS: Partial<Record<keyof typeof SIZES, string>> = {
  uang: 'inline-block max-w-full shrink-0 text-right',
  besar: 'inline-block max-w-full shrink-0 text-right',
};

const SYMBOL = {
  baris: '',
  isi: '',
  judul: 'text-isi',
  uang: 'text-judul tracking-normal',
  besar: 'text-layar tracking-normal',
};

interface AmountProps {
  value: number;
  size?: keyof typeof SIZES;
  /** No longer counts. */
  struck?: boolean;
  /** "+" before what is added to a price. */
  plus?: boolean;
  className?: string;
}

/** Money: a light "Rp" and strong digits, the minus before both. */
export function Amount({ value, size = 'isi', struck, plus, className = '' }: AmountProps) {
  // A discount of half a rupiah is as large with its minus as without.
  const [, digits] = /^Rp\s*(.*)$/u.exec(formatRupiah(Math.abs(value)))!;
  const minus = value < 0 && digits !== '0';
  const tone = struck ? 'text-tinta-2 line-through' : '';
  // The line through the large digits would run below the small "Rp", which therefore has its own.
  const symbol = struck ? 'inline-block line-through' : '';
  return (
    <span className={`${BREAKS[size] ?? 'whitespace-nowrap'} ${SIZES[size]} ${tone} ${className}`}>
      {minus && '− '}
      {plus && !minus && '+ '}
      <span className={`font-biasa ${struck ? '' : 'opacity-85'} ${SYMBOL[size]} ${symbol}`}>Rp</span>{' '}
      {digits!.split('.').map((group, place) => (
        <Fragment key={place}>
          {place > 0 && '.'}
          {place > 0 && BREAKS[size] && <wbr />}
          {group}
        </Fragment>
      ))}
    </span>
  );
}

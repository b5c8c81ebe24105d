import { formatRupiah } from '@/lib/money/money';
import { OneLine } from './OneLine';

const SIZES = {
  baris: 'text-label font-tegas',
  isi: 'text-isi font-tegas',
  judul: 'text-judul font-tebal',
  uang: 'text-uang font-tebal tracking-tight',
  besar: 'text-uang-besar font-tebal tracking-tight',
} as const;

/** Large enough to need more room than there may be. */
const IS_LARGE: readonly (keyof typeof SIZES)[] = ['judul', 'uang', 'besar'];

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
  const look = `${SIZES[size]} ${tone} ${className}`;
  const text = (
    <>
      {minus && '− '}
      {plus && !minus && '+ '}
      <span className={`font-biasa ${struck ? '' : 'text-current/85'} ${SYMBOL[size]} ${symbol}`}>
        Rp
      </span>{' '}
      {digits}
    </>
  );
  if (IS_LARGE.includes(size)) return <OneLine className={look}>{text}</OneLine>;
  return <span className={`whitespace-nowrap ${look}`}>{text}</span>;
}

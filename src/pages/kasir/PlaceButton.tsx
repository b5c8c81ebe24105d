import { TABLE_STATE_STYLES, type FloorStatusCode } from '@/lib/floor/table-status';

/** A place to choose for guests, in the plan's colours, with what it is doing now. */
export function PlaceButton({
  name,
  detail,
  state = [],
  look,
  isChosen,
  disabled = look === 'here',
  onChoose,
}: {
  name: string;
  detail: string;
  /** Below it, each in one line. */
  state?: readonly string[];
  look: FloorStatusCode | 'here';
  isChosen: boolean;
  disabled?: boolean;
  onChoose: () => void;
}) {
  const style = look === 'here' ? null : TABLE_STATE_STYLES[look];
  return (
    <button
      type="button"
      disabled={disabled}
      aria-pressed={isChosen}
      onClick={onChoose}
      className={`min-h-18 min-w-0 rounded-tombol border-2 px-0.5 py-1 ${style?.putus ? 'border-dashed' : ''} ${style ? '' : 'border-transparent bg-baki text-tinta-2'} ${isChosen ? 'ring-3 ring-pilih' : ''}`}
      style={style ? { borderColor: style.garis, background: style.isi, color: style.garis } : undefined}
    >
      <b className="block text-judul font-tebal">{name}</b>
      <span className="block text-kecil">{detail}</span>
      {state.map((line, index) => (
        <span key={index} className="block truncate text-kecil tracking-tight not-first:last:px-1">
          {line}
        </span>
      ))}
    </button>
  );
}

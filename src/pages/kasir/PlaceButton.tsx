import { TABLE_STATE_STYLES, type FloorStatusCode } from '@/lib/floor/table-status';

/** A place to choose for guests, in the plan's colours, with what it is doing now. */
export function PlaceButton({
  name,
  detail,
  look,
  isChosen,
  disabled = look === 'here',
  onChoose,
}: {
  name: string;
  detail: string;
  look: FloorStatusCode | 'here';
  isChosen: boolean;
  disabled?: boolean;
  onChoose: () => void;
}) {
  const state = look === 'here' ? null : TABLE_STATE_STYLES[look];
  return (
    <button
      type="button"
      disabled={disabled}
      aria-pressed={isChosen}
      onClick={onChoose}
      className={`min-h-18 min-w-0 rounded-tombol border-2 px-1.5 py-1 ${state?.putus ? 'border-dashed' : ''} ${state ? '' : 'border-transparent bg-baki text-tinta-2'} ${isChosen ? 'ring-3 ring-pilih' : ''}`}
      style={state ? { borderColor: state.garis, background: state.isi, color: state.garis } : undefined}
    >
      <b className="block text-judul font-tebal">{name}</b>
      <span className="block text-kecil whitespace-pre-line">{detail}</span>
    </button>
  );
}

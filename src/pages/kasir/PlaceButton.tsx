const LOOKS = {
  available: 'bg-kertas inset-ring inset-ring-garis-kuat',
  occupied: 'bg-awas-muda text-awas',
  reserved: 'bg-info-muda text-info',
  here: 'bg-baki text-tinta-2',
};

/** A place to choose for guests, with what it is doing now. */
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
  look: keyof typeof LOOKS;
  isChosen: boolean;
  disabled?: boolean;
  onChoose: () => void;
}) {
  return (
    <button
      type="button"
      disabled={disabled}
      aria-pressed={isChosen}
      onClick={onChoose}
      className={`min-h-18 rounded-tombol px-2 ${LOOKS[look]} ${isChosen ? 'ring-3 ring-pilih' : ''}`}
    >
      <b className="block text-judul font-tebal">{name}</b>
      <span className="text-kecil">{detail}</span>
    </button>
  );
}

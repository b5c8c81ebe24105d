/** A person by the first letter of the name. */
export function Avatar({ name }: { name: string }) {
  return (
    <span
      aria-hidden
      className="grid size-12 shrink-0 place-items-center rounded-bulat bg-pilih text-judul font-tebal text-pada-pilih"
    >
      {name.trim().charAt(0).toUpperCase() || '?'}
    </span>
  );
}

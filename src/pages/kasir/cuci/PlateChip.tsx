import { formatPlate } from '@/lib/arena/car-wash';

/** A number plate as it hangs on the vehicle. */
export function PlateChip({ plate, large }: { plate: string; large?: boolean }) {
  const size = large
    ? 'min-h-16 rounded-tombol px-5 text-uang'
    : 'min-h-10 rounded-tanda px-3 text-layar tegak:max-lebar:px-2 tegak:max-lebar:text-judul';
  return (
    <span
      className={`inline-flex items-center border-2 border-plat bg-plat font-plat font-tebal tracking-wide whitespace-nowrap text-pada-plat inset-ring-2 inset-ring-pada-plat ${size}`}
    >
      {formatPlate(plate)}
    </span>
  );
}

/*
 * Asks how many portions of one line are ready and hands that number to onTerima. The sheet saves
 * nothing itself: the caller owns the saving, passes its state in as sibuk and galat, and closes
 * the sheet.
 */
import { useState } from 'react';
import { FormSheet } from '@/components/ui/FormSheet';
import { Stepper } from '@/components/ui/Stepper';

/** Of several portions some are made already. */
export function PartlyReadySheet({
  nama,
  sisa,
  label,
  sibuk,
  galat = null,
  onTutup,
  onTerima,
}: {
  nama: string;
  /** The portions that still have to be made. */
  sisa: number;
  label: 'Siap' | 'Terima';
  sibuk: boolean;
  galat?: string | null;
  onTutup: () => void;
  onTerima: (count: number) => void;
}) {
  // Starts at everything that is left, the quickest answer to confirm.
  const [chosen, setCount] = useState(sisa);
  // Somebody else may have made some meanwhile.
  const count = Math.min(chosen, sisa);
  // Compares the capped count: after choosing 5, a sisa that drops to 3 gives a count of 3, and
  // the button offers all 3.
  const isAll = count === sisa;
  return (
    <FormSheet
      size="small"
      title={nama}
      subtitle={`Berapa yang sudah jadi? Sisa ${sisa}`}
      saveLabel={isAll ? `${label} semua (${sisa})` : `${label} ${count}`}
      busyLabel="Menyimpan…"
      saving={{ save: () => onTerima(count), busy: sibuk, error: galat }}
      onClose={onTutup}
    >
      <div className="flex flex-col items-center gap-2 py-2 text-center">
        <Stepper
          large
          label="yang sudah jadi"
          value={count}
          max={sisa}
          disabled={sibuk}
          onChange={setCount}
        />
        <p className="text-tinta-2">dari {sisa}</p>
        <p>{isAll ? 'Semua sudah jadi.' : `${count} sudah jadi, ${sisa - count} tetap menunggu.`}</p>
      </div>
    </FormSheet>
  );
}

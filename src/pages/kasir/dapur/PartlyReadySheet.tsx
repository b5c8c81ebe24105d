import { useState } from 'react';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { ResultLine } from '@/components/ui/ResultLine';
import { Stepper } from '@/components/ui/Stepper';

/** Of several portions some are made already. */
export function PartlyReadySheet({
  nama,
  sisa,
  label,
  sibuk,
  galat,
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
  const [chosen, setCount] = useState(sisa);
  // Somebody else may have made some meanwhile.
  const count = Math.min(chosen, sisa);
  const isAll = count === sisa;
  return (
    <BottomSheet
      title={nama}
      subtitle={`Berapa yang sudah jadi? Sisa ${sisa}`}
      closeLabel="Batal"
      busy={sibuk}
      onClose={onTutup}
      footer={
        <Button
          kind="aksi"
          size="utama"
          className="w-full"
          busy={sibuk && 'Menyimpan…'}
          onClick={() => onTerima(count)}
        >
          {isAll ? `${label} semua (${sisa})` : `${label} ${count}`}
        </Button>
      }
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
        <ResultLine error={galat} />
      </div>
    </BottomSheet>
  );
}

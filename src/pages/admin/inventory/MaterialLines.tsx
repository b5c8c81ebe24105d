import type { ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { NumberField } from '@/components/ui/NumberField';
import { SelectField } from '@/components/ui/SelectField';
import { TrashSign } from '@/components/ui/TrashSign';
import { materialOptions, type MaterialLine, type OfferedMaterial } from './material-lines';

/** Materials with their quantities: what is bought, moved or used up. There is always at least one line. */
export function MaterialLines<Line extends MaterialLine>({
  lines,
  materials,
  newLine,
  onChange,
  onChoose,
  more,
  below,
  ownUnits = false,
}: {
  lines: readonly Line[];
  materials: readonly OfferedMaterial[];
  newLine: () => Line;
  onChange: (lines: Line[]) => void;
  /** What else changes with the material of a line. */
  onChoose?: (materialId: string) => Partial<Line>;
  /** One more field of each line. */
  more?: (line: Line, change: (changes: Partial<Line>) => void, unit?: string) => ReactNode;
  /** At the lower right of each line, such as what it comes to. */
  below?: (line: Line) => ReactNode;
  /** The further field says in which unit a line counts. */
  ownUnits?: boolean;
}) {
  const options = materialOptions(materials);
  const columns = more
    ? 'tegak:grid-cols-[minmax(0,2fr)_minmax(0,1fr)_minmax(0,1fr)_auto]'
    : 'tegak:grid-cols-[minmax(0,3fr)_minmax(0,1fr)_auto]';
  return (
    <>
      <ul>
        {lines.map((line, at) => {
          const change = (changes: Partial<Line>) =>
            onChange(lines.map((one) => (one === line ? { ...one, ...changes } : one)));
          const remove = lines.length > 1 ? () => onChange(lines.filter((one) => one !== line)) : undefined;
          const unit = materials.find(({ id }) => id === line.materialId)?.unit;
          return (
            <li key={line.id} className="border-b border-garis py-4 first:pt-0">
              <div className={`grid grid-cols-2 items-end gap-3 ${columns}`}>
                <SelectField
                  className="max-tegak:col-span-2"
                  label={`Bahan Baku ${at + 1}`}
                  value={line.materialId}
                  onChange={(materialId) =>
                    change({ ...onChoose?.(materialId), materialId } as Partial<Line>)
                  }
                  options={options}
                />
                <NumberField
                  className={more ? undefined : 'max-tegak:col-span-2'}
                  label="Qty"
                  placeholder="0"
                  unit={ownUnits ? undefined : unit}
                  value={line.qty}
                  onChange={(qty) => change({ qty } as Partial<Line>)}
                />
                {more?.(line, change, unit)}
                <IconButton
                  label={`Hapus baris ${at + 1}`}
                  icon={<TrashSign />}
                  className="max-tegak:hidden"
                  disabled={!remove}
                  onClick={remove}
                />
              </div>
              <div
                className={`mt-1 flex min-h-6 items-center justify-between tegak:justify-end tegak:pr-15 ${below ? '' : 'tegak:hidden'}`}
              >
                <span className="font-tegas">{below?.(line)}</span>
                {remove && (
                  <button
                    type="button"
                    className="min-h-12 rounded-tombol px-2 text-label font-tegas text-bahaya active:bg-baki tegak:hidden"
                    onClick={remove}
                  >
                    Hapus baris
                  </button>
                )}
              </div>
            </li>
          );
        })}
      </ul>
      <Button size="sedang" className="mt-4 max-tegak:w-full" onClick={() => onChange([...lines, newLine()])}>
        + Tambah Baris
      </Button>
    </>
  );
}

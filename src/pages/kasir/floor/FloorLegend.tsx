/*
 * Lists the states of a table in the order of FLOOR_LEGEND_ORDER, each as a small swatch with its
 * label. FloorTable takes its colours and dashes from the same TABLE_STATE_STYLES, so a change
 * there reaches plan and legend together.
 */
import { FLOOR_LEGEND_ORDER, FLOOR_STATUS_LABELS, TABLE_STATE_STYLES } from '@/lib/floor/table-status';

/** What the colours and outlines of tables mean. */
export function FloorLegend() {
  return (
    <ul className="flex flex-1 flex-wrap gap-x-3 gap-y-1 text-kecil text-tinta-2 tegak:gap-x-5 tegak:text-label">
      {FLOOR_LEGEND_ORDER.map((code) => {
        const { garis, isi, putus } = TABLE_STATE_STYLES[code];
        return (
          <li key={code} className="flex items-center gap-1 whitespace-nowrap tegak:gap-2">
            <i
              aria-hidden
              className={`size-4 rounded-tanda border-2 tegak:size-5 ${putus ? 'border-dashed' : ''}`}
              style={{ borderColor: garis, background: isi }}
            />
            {FLOOR_STATUS_LABELS[code]}
          </li>
        );
      })}
    </ul>
  );
}

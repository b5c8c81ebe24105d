/*
 * Lists the cash movements in the order in which they are given, each with its time, kind and
 * signed amount. The caller decides through seesAll whether amounts of other people may be shown;
 * a row is never left out, only its amount is masked. Tag and title are drawn from the same
 * fields, so the title stays empty where it would repeat the tag.
 */
import { MaskedAmount } from '@/components/MaskedAmount';
import { EmptyState } from '@/components/ui/StateMessage';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { StateTag } from '@/components/ui/StateTag';
import type { Tables } from '@/db/rows';
import {
  cashMutationAutoText,
  cashMutationKindLabel,
  isTypedKind,
  type CashDirection,
} from '@/lib/cash/cash-kinds';
import { formatDateTime } from '@/lib/time';

type Movement = Tables['cash_mutations'];

/** The newest first. Who counts blind sees what he has recorded himself. */
export function CashMovementHistory({
  movements,
  seesAll,
  userId,
}: {
  movements: readonly Movement[];
  seesAll: boolean;
  userId: string;
}) {
  if (movements.length === 0) return <EmptyState message="Belum ada mutasi kas." />;
  return (
    <Panel flush>
      {movements.map((movement) => {
        const isIn = movement.type === 'cash_in';
        // Seeing one's own entries needs no right. With seesAll false, a cashier reads the 20,000
        // he recorded himself, while a colleague's row passes NaN to be masked.
        const isVisible = seesAll || movement.created_by === userId;
        return (
          <ListRow
            key={movement.id}
            title={movementTitle(movement)}
            tag={<KindTag movement={movement} />}
            detail={formatDateTime(movement.created_at)}
            amount={
              <span className={isIn ? 'text-baik' : 'text-awas'}>
                {isIn ? '+ ' : '− '}
                <MaskedAmount value={isVisible ? movement.amount : Number.NaN} />
              </span>
            }
          />
        );
      })}
    </Panel>
  );
}

function KindTag({ movement: { type, jenis, pihak_nama: party } }: { movement: Movement }) {
  if (!isTypedKind(jenis)) return null;
  const label = cashMutationKindLabel(type as CashDirection, jenis);
  return (
    <StateTag state="info" sign={false}>
      {party ? `${label} · ${party}` : label}
    </StateTag>
  );
}

/** The tag already says what the automatic text would repeat. */
function movementTitle({ jenis, pihak_nama: party, description }: Movement): string {
  // Only an exact match counts as automatic, so a text that differs by one letter is shown. An
  // empty description of another kind reads '(tanpa keterangan)'.
  const isAutomatic = isTypedKind(jenis) && description === cashMutationAutoText(jenis, party);
  return isAutomatic ? '' : description || '(tanpa keterangan)';
}

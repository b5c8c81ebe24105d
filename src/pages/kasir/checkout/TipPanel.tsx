import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Panel } from '@/components/ui/Panel';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SelectField } from '@/components/ui/SelectField';
import { staffListQuery } from '@/services/accounts/staff.queries';
import { useAppStore } from '@/stores/app.store';
import { bringIntoView } from '@/components/ui/bring-into-view';

const TIPPED_ROLES = ['waiter', 'cashier'];

export function TipPanel({
  tip,
  onTip,
  servedBy,
  waiterId,
  onWaiter,
}: {
  tip: string;
  onTip: (digits: string) => void;
  /** Whose tip it is anyway. */
  servedBy: string | null;
  /** Who gets it; nobody means the drawer. */
  waiterId: string | null;
  onWaiter: (id: string | null) => void;
}) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const staff = useQuery(staffListQuery(outletId, false));
  const tipped = (staff.data ?? []).filter(({ role }) => TIPPED_ROLES.includes(role));
  const [earlierTip] = useState(tip);
  return (
    <Panel className="flex flex-col gap-3">
      <RupiahInput label="Tip pelayan" hint="Di luar tagihan usaha" value={tip} onChange={onTip} />
      {Number(tip) > 0 && (
        // Out of sight, nobody would choose the waiter, and the tip would go to the drawer. One that was typed before a
        // look elsewhere moves nothing.
        <div ref={tip === earlierTip ? undefined : bringIntoView}>
          <QueryView query={staff} loading={null} />
          <SelectField
            label="Untuk pelayan"
            value={waiterId ?? ''}
            options={[
              ...(tipped.some(({ id }) => id === servedBy)
                ? []
                : [{ value: '', label: '— Tanpa pelayan (masuk kas) —' }]),
              ...tipped.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            onChange={(id) => onWaiter(id || null)}
          />
        </div>
      )}
    </Panel>
  );
}

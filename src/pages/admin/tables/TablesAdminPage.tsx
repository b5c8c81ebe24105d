/*
 * Chooses between the form that generates tables and the editor for single rooms and tables, by
 * the link to the server and the chosen tab. Both get the same head, which carries the switch
 * between them and the notice for a linked tablet.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Notice } from '@/components/ui/Notice';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { useViewport } from '@/components/use-viewport';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import { PESAN_MEJA_DARI_PUSAT } from '@/services/floor/room-editor';
import { AutoGenerateTablesForm } from './AutoGenerateTablesForm';
import { RoomsTablesEditor } from './RoomsTablesEditor';

type Tab = 'manual' | 'deret';

/** Rooms and tables of a tablet that stands alone; once connected, the dashboard has them. */
export function TablesAdminPage() {
  const { data: isLinked } = useQuery(serverConnectedQuery);
  const [tab, setTab] = useState<Tab>('manual');
  const { isPhone } = useViewport();
  // Undefined until the query has answered, so the strict comparison withholds editing meanwhile;
  // with !isLinked it would show up and then vanish on a linked tablet.
  const isEditable = isLinked === false;
  const choice = isEditable && (
    <SegmentedChoice
      compact={!isPhone}
      label="Cara mengisi"
      value={tab}
      onChange={setTab}
      options={[
        { id: 'manual', label: 'Manual' },
        { id: 'deret', label: 'Auto-Generate' },
      ]}
    />
  );
  // On a phone the switch sits among the tabs, otherwise in the aside.
  const head = {
    aside: !isPhone && choice,
    tabs: (
      <>
        {isLinked && <Notice tone="awas">{PESAN_MEJA_DARI_PUSAT}</Notice>}
        {isPhone && choice}
      </>
    ),
  };
  return isEditable && tab === 'deret' ? (
    <AutoGenerateTablesForm head={head} />
  ) : (
    <RoomsTablesEditor head={head} isEditable={isEditable} />
  );
}

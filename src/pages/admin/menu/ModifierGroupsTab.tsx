/*
 * Lists the modifier groups and opens the chosen one in a panel. State holds only the id of the
 * opened group; the group itself is looked up in the query's data at each render, so the panel
 * follows every refresh of the list. A group that was just added is opened straight away, and its
 * rules are kept as the start for the next one.
 */
import { useQuery } from '@tanstack/react-query';
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { modifierGroupsWithOptionsQuery } from '@/services/menu/menu.queries';
import { rowHint } from '@/pages/admin/row-hint';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { modifierRuleText } from './modifier-rule-text';
import { ModifierGroupForm, NEW_GROUP } from './ModifierGroupForm';
import { ModifierGroupPanel } from './ModifierGroupPanel';

/** Groups of options, each defined once and offered by any number of products. */
export function ModifierGroupsTab({ head }: { head: TabHead }) {
  const groups = useQuery(modifierGroupsWithOptionsQuery);
  const [openedId, setOpenedId] = useState<string | null>(null);
  // The next group often has the same rules as the one before.
  const [rules, setRules] = useState(NEW_GROUP);
  // Undefined if nothing is chosen, but also while the id isn't in the data. A group just created
  // thus appears once the list contains it, and one that has left the list closes its panel
  // without the id being reset.
  const opened = groups.data?.find(({ id }) => id === openedId);
  // Tapping the opened row again closes it. The panel is keyed by the group's id, so a dialog left
  // open in one group doesn't carry over to the next.
  return (
    <TabScreen
      head={head}
      beside={rowHint('Ketuk satu grup untuk melihat dan mengubah opsinya.', groups.data, {
        isOpened: Boolean(opened),
      })}
      footer={
        <AddButton
          label="Tambah Grup Modifier"
          form={(close) => (
            <ModifierGroupForm
              start={rules}
              onClose={close}
              onSaved={(saved, id) => {
                // Keeps the rules but not the name: after a required group with '1' and '3', the
                // next form starts as required with '1' and '3' and an empty name. This lasts
                // until the tab is unmounted.
                setRules({ ...saved, name: '' });
                close();
                // Without options it is of no use yet.
                setOpenedId(id);
              }}
            />
          )}
        />
      }
    >
      <QueryView query={groups} empty="Belum ada modifier.">
        {(rows) => (
          <Panel flush>
            {rows.map((group) => (
              <ListRow
                key={group.id}
                title={group.name}
                detail={`${modifierRuleText(group)} · ${group.options.length} opsi · dipakai ${group.item_count} item`}
                amount={<ChevronRight className="size-5 shrink-0 text-tinta-2" aria-hidden />}
                selected={group.id === openedId}
                onClick={() => setOpenedId(group.id === openedId ? null : group.id)}
              />
            ))}
          </Panel>
        )}
      </QueryView>
      {opened && <ModifierGroupPanel key={opened.id} group={opened} onClose={() => setOpenedId(null)} />}
    </TabScreen>
  );
}

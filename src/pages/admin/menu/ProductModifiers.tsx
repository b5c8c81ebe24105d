import { useQuery } from '@tanstack/react-query';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { Panel } from '@/components/ui/Panel';
import { modifierGroupsQuery } from '@/services/menu/menu.queries';
import { modifierRuleText } from './modifier-rule-text';
import type { ProductEditor } from './use-product-editor';

/** The shared groups of options that the product offers. */
export function ProductModifiers({ editor: { form, chosen, edit } }: { editor: ProductEditor }) {
  const { data: groups } = useQuery(modifierGroupsQuery);
  const toggle = (id: string) => {
    const { [id]: changed, ...others } = form.modifiers;
    // A second tap takes the first one back.
    edit({ modifiers: changed === undefined ? { ...others, [id]: !chosen.includes(id) } : others });
  };
  return (
    <Panel title="Modifier" className="flex flex-col gap-2">
      {groups?.length === 0 && (
        <p className="text-label text-tinta-2">Belum ada modifier. Tambahkan di Tab Modifier.</p>
      )}
      {groups?.map((group) => (
        <ChoiceRow
          key={group.id}
          kind="checkbox"
          checked={chosen.includes(group.id)}
          onSelect={() => toggle(group.id)}
        >
          <span className="block font-tegas">{group.name}</span>
          <span className="block text-label text-tinta-2">{modifierRuleText(group)}</span>
        </ChoiceRow>
      ))}
    </Panel>
  );
}

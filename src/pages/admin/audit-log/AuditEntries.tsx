import {
  Banknote,
  BookOpen,
  Clock,
  KeyRound,
  Package,
  ReceiptText,
  RefreshCw,
  Settings,
  Tag,
  Wallet,
  type LucideIcon,
} from 'lucide-react';
import { Fragment, useState } from 'react';
import { bringIntoView } from '@/components/ui/bring-into-view';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { auditActionLabel, auditCategoryLabel, auditPeople } from '@/lib/audit-labels';
import { formatDateTime } from '@/lib/time';
import type { readAuditPage } from '@/reports/audit-log';

type Entry = Awaited<ReturnType<typeof readAuditPage>>['rows'][number];

const CATEGORY_ICONS: Partial<Record<string, LucideIcon>> = {
  auth: KeyRound,
  menu: BookOpen,
  order: ReceiptText,
  discount: Tag,
  shift: Clock,
  stock: Package,
  sync: RefreshCw,
  setting: Settings,
  expense: Wallet,
  laci: Banknote,
};

/** One row an entry. A tap opens what else was recorded, and closes any other. */
export function AuditEntries({ entries }: { entries: Entry[] }) {
  const [openId, setOpenId] = useState<string | null>(null);
  return (
    <Panel flush>
      {entries.map((entry) => {
        const more = codesOf(entry);
        const open = entry.id === openId && more !== '';
        return (
          <Fragment key={entry.id}>
            <ListRow
              title={auditActionLabel(entry.category, entry.action)}
              tag={<CategoryTag category={entry.category} />}
              detail={<span className="whitespace-normal">{describe(entry)}</span>}
              selected={open}
              onClick={more ? () => setOpenId(open ? null : entry.id) : undefined}
            />
            {open && (
              <pre
                ref={bringIntoView}
                className="overflow-x-auto bg-baki px-4 py-3 text-kecil whitespace-pre-wrap [overflow-wrap:anywhere]"
              >
                {more}
              </pre>
            )}
          </Fragment>
        );
      })}
    </Panel>
  );
}

function CategoryTag({ category }: { category: string }) {
  const Icon = CATEGORY_ICONS[category];
  return (
    <span className="inline-flex shrink-0 items-center gap-1 rounded-tanda px-2 py-[3px] text-kecil font-tegas text-tinta-2 inset-ring inset-ring-garis">
      {Icon && <Icon className="size-4" aria-hidden />}
      {auditCategoryLabel(category)}
    </span>
  );
}

function describe(entry: Entry): string {
  const target = entry.target_id && `target: ${entry.target_id.slice(0, 8)}`;
  return [auditPeople(entry), formatDateTime(entry.created_at), target].filter(Boolean).join(' • ');
}

/** What only somebody who searches for it wants to read. */
function codesOf({ target_type, target_id, detail }: Entry): string {
  const target = target_id && `${target_type ?? 'target'}: ${target_id}`;
  return [target, detail && layOut(detail)].filter(Boolean).join('\n');
}

function layOut(detail: string): string {
  try {
    return JSON.stringify(JSON.parse(detail), null, 2);
  } catch {
    return detail;
  }
}

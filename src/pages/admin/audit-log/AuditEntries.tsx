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
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import type { Tables } from '@/db/rows';
import { formatDateTime } from '@/lib/time';

type Entry = Tables['audit_log'];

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
        const open = entry.id === openId && Boolean(entry.detail);
        return (
          <Fragment key={entry.id}>
            <ListRow
              title={entry.action}
              tag={<CategoryTag category={entry.category} />}
              detail={<span className="whitespace-normal">{describe(entry)}</span>}
              selected={open}
              onClick={entry.detail ? () => setOpenId(open ? null : entry.id) : undefined}
            />
            {open && (
              <pre className="overflow-x-auto bg-baki px-4 py-3 text-kecil whitespace-pre-wrap [overflow-wrap:anywhere]">
                {layOut(entry.detail!)}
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
      {category}
    </span>
  );
}

function describe({ user_name, created_at, target_id }: Entry): string {
  const parts = [user_name || 'Sistem', formatDateTime(created_at)];
  if (target_id) parts.push(`target: ${target_id.slice(0, 8)}`);
  return parts.join(' • ');
}

function layOut(detail: string): string {
  try {
    return JSON.stringify(JSON.parse(detail), null, 2);
  } catch {
    return detail;
  }
}

import { useQuery } from '@tanstack/react-query';
import { useRef, type ReactNode } from 'react';
import { QueryView } from '@/components/QueryView';
import { DayRangeFields } from '@/components/ui/DayRangeFields';
import { Button } from '@/components/ui/Button';
import { Filters } from '@/components/ui/Filters';
import { Notice } from '@/components/ui/Notice';
import { Screen } from '@/components/ui/Screen';
import { SelectField } from '@/components/ui/SelectField';
import { auditCategoryLabel } from '@/lib/audit-labels';
import { formatDateTime, formatDay } from '@/lib/time';
import { AUDIT_CATEGORY_CHOICES } from '@/reports/audit-log';
import { activeUsersQuery } from '@/services/cash/shift.queries';
import { useCanExportData } from '@/stores/hak-akses';
import { AuditEntries } from './audit-log/AuditEntries';
import { useAuditLog, type AuditChoices } from './audit-log/use-audit-log';

const ALL = { value: '', label: 'Semua' };
const CATEGORY_OPTIONS = [
  ALL,
  ...AUDIT_CATEGORY_CHOICES.map((name) => ({ value: name, label: auditCategoryLabel(name) })),
];

/** Who did what, newest first. */
export function AuditLogPage({ head }: { head?: ReactNode }) {
  const log = useAuditLog();
  const mayExport = useCanExportData();
  const top = useRef<HTMLParagraphElement>(null);
  const turnTo = (page: number) => {
    log.setPage(page);
    top.current?.scrollIntoView();
  };
  return (
    <Screen
      title={head && 'Laporan'}
      wide
      subtitle={
        !head && (
          <span className="whitespace-normal">
            Riwayat aksi penting (login, order, void, refund, shift, dll).
          </span>
        )
      }
      aside={
        mayExport && (
          <Button size="sedang" busy={log.exporting && 'Mengekspor…'} onClick={log.exportCsv}>
            Export CSV
          </Button>
        )
      }
    >
      {head}
      {log.hiddenSince && (
        <Notice>
          Log sejak {formatDateTime(log.hiddenSince)} belum tampil sampai laci yang masih terbuka ditutup.
          Owner dan manajer melihat semuanya.
        </Notice>
      )}
      <LogFilters choices={log.choices} lockedTo={log.lockedTo} onChange={log.change} />
      <p ref={top} role="status" className="text-label text-tinta-2">
        {log.read.data && `${log.total} entri • halaman ${log.page + 1}/${log.pages}`}
      </p>
      <QueryView query={log.read} empty="Tidak ada log untuk filter ini.">
        {(rows) => <AuditEntries entries={rows} />}
      </QueryView>
      <nav aria-label="Halaman" className="grid grid-cols-2 gap-3 tegak:flex tegak:justify-end">
        <Button size="sedang" disabled={log.page === 0} onClick={() => turnTo(log.page - 1)}>
          ← Prev
        </Button>
        <Button size="sedang" disabled={log.page + 1 >= log.pages} onClick={() => turnTo(log.page + 1)}>
          Next →
        </Button>
      </nav>
    </Screen>
  );
}

function LogFilters({
  choices,
  lockedTo,
  onChange,
}: {
  choices: AuditChoices;
  lockedTo: string | null;
  onChange: (changes: Partial<AuditChoices>) => void;
}) {
  const users = useQuery(activeUsersQuery);
  const userOptions = [ALL, ...(users.data ?? []).map(({ id, name }) => ({ value: id, label: name }))];
  return (
    <Filters
      active={Number(choices.category !== '') + Number(choices.userId !== '')}
      summary={`${formatDay(choices.from)} – ${formatDay(choices.to)}`}
    >
      <DayRangeFields range={choices} onChange={onChange} />
      <SelectField
        label="Kategori"
        options={CATEGORY_OPTIONS}
        value={choices.category}
        onChange={(category) => onChange({ category })}
      />
      <SelectField
        label="User"
        options={userOptions}
        value={lockedTo ?? choices.userId}
        lockedBy={lockedTo === null ? undefined : 'Anda hanya melihat log Anda sendiri.'}
        onChange={(userId) => onChange({ userId })}
      />
    </Filters>
  );
}

import type { ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { Button } from '@/components/ui/Button';
import { MoreMenu } from '@/components/ui/MoreMenu';
import { Screen } from '@/components/ui/Screen';
import { useViewport } from '@/components/use-viewport';
import type { Period } from '@/lib/report-period';
import { pathOf } from '@/lib/shell/screens';
import { useMenuModel } from '@/stores/menu-model';

/** What all tabs have above them. */
export interface ReportHead {
  tabs: ReactNode;
  period: ReactNode;
  /** What else is to be said about the period. */
  about: ReactNode;
}

/** What each tab gets. It draws the whole screen, since its export stands in the title's row. */
export interface ReportTabProps {
  head: ReportHead;
  period: Period;
  outletId: string;
}

/** So wide that the periods fit beside the title and what else stands there. */
const WIDE = 1200;

export function ReportScreen({
  head: { tabs, period, about },
  filter,
  action,
  children,
}: {
  head: ReportHead;
  /** What the tab is narrowed by, beside the period. */
  filter?: ReactNode;
  /** The tab's export. */
  action?: ReactNode;
  children: ReactNode;
}) {
  const { menu } = useMenuModel();
  const { width, isPhone } = useViewport();
  const navigate = useNavigate();
  const isWide = width >= WIDE;
  const title = 'Laporan Lanjutan';
  const onSelect = () => void navigate(pathOf('advancedReports'));
  return (
    <Screen
      wide
      tools={
        isWide && (
          <>
            {period}
            {filter}
          </>
        )
      }
      aside={
        <>
          {menu?.laporanLanjutan && !isPhone && (
            <Button kind="polos" size="sedang" onClick={onSelect}>
              {title}
            </Button>
          )}
          {action}
          {menu?.laporanLanjutan && isPhone && (
            <MoreMenu label="Pilihan lain" groups={[[{ id: 'lanjutan', label: title, onSelect }]]} />
          )}
        </>
      }
    >
      {tabs}
      {!isWide && (
        <div className="flex flex-wrap items-center gap-3 empty:hidden *:min-w-0 max-tegak:*:max-w-full max-tegak:*:min-w-min max-tegak:*:flex-1">
          {period}
          {filter}
        </div>
      )}
      {about}
      {children}
    </Screen>
  );
}

import type { ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { Button } from '@/components/ui/Button';
import { Screen } from '@/components/ui/Screen';
import type { Period } from '@/lib/report-period';
import { pathOf } from '@/lib/shell/screens';
import { useMenuModel } from '@/stores/menu-model';

/** What each tab gets. It draws the whole screen, since its export stands in the title's row. */
export interface ReportTabProps {
  /** The period and the tabs. */
  head: ReactNode;
  period: Period;
  outletId: string;
}

export function ReportScreen({
  head,
  action,
  children,
}: {
  head: ReactNode;
  /** The tab's export. */
  action?: ReactNode;
  children: ReactNode;
}) {
  const { menu } = useMenuModel();
  const navigate = useNavigate();
  return (
    <Screen
      wide
      back={pathOf('allMenus')}
      aside={
        <>
          {menu?.laporanLanjutan && (
            <Button
              kind="polos"
              size="sedang"
              className="max-tegak:hidden"
              onClick={() => void navigate(pathOf('advancedReports'))}
            >
              Laporan Lanjutan
            </Button>
          )}
          {action}
        </>
      }
    >
      {head}
      {children}
    </Screen>
  );
}

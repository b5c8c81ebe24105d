import { useParams } from 'react-router';
import { useViewport } from '@/components/use-viewport';
import { pathOf } from '@/lib/shell/screens';
import { StaffDetail } from './staff/StaffDetail';
import { StaffListPage } from './StaffListPage';

/** One account, beside all others where there is room for both. */
export function StaffDetailPage() {
  const { id = '' } = useParams();
  const { isLargeTablet } = useViewport();
  return isLargeTablet ? <StaffListPage openedId={id} /> : <StaffDetail id={id} back={pathOf('staff')} />;
}

import { Menu } from 'lucide-react';
import { useNavigate } from 'react-router';
import { pathOf } from '@/lib/shell/screens';
import { useBottomBarStore } from '@/stores/bottom-bar.store';
import { IconButton } from './ui/IconButton';

/** The way to every screen where no bottom bar offers it. */
export function AllMenusButton() {
  const barApplies = useBottomBarStore((state) => state.berlaku);
  const navigate = useNavigate();
  if (barApplies) return null;
  return (
    <IconButton label="Buka semua menu" icon={<Menu />} onClick={() => void navigate(pathOf('allMenus'))} />
  );
}

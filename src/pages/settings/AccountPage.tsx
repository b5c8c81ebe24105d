import { useState, type ReactNode } from 'react';
import { TabBar } from '@/components/ui/TabBar';
import { useAuthStore } from '@/stores/auth.store';
import { PasswordTab } from './account/PasswordTab';
import { PinTab } from './account/PinTab';
import { ProfileTab } from './account/ProfileTab';
import { RecoveryTab } from './account/RecoveryTab';

const ACCOUNT_TABS = [
  { id: 'profile', label: 'Profil' },
  { id: 'password', label: 'Password' },
  { id: 'pin', label: 'PIN' },
  { id: 'security', label: 'Pemulihan' },
] as const;
type AccountTab = (typeof ACCOUNT_TABS)[number]['id'];

/** Everybody's own name and secrets. */
export function AccountPage() {
  const user = useAuthStore((state) => state.currentUser);
  const [tab, setTab] = useState<AccountTab>('profile');
  if (!user) return null;
  const head = { tabs: <TabBar label="Bagian akun" tabs={ACCOUNT_TABS} value={tab} onChange={setTab} /> };
  const panels = {
    profile: <ProfileTab head={head} user={user} />,
    password: <PasswordTab head={head} userId={user.id} />,
    pin: <PinTab head={head} userId={user.id} />,
    security: <RecoveryTab head={head} user={user} />,
  } satisfies Record<AccountTab, ReactNode>;
  return panels[tab];
}

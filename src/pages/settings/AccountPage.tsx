import { useState, type ReactNode } from 'react';
import { Screen } from '@/components/ui/Screen';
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
  const panels = {
    profile: <ProfileTab user={user} />,
    password: <PasswordTab userId={user.id} />,
    pin: <PinTab userId={user.id} />,
    security: <RecoveryTab user={user} />,
  } satisfies Record<AccountTab, ReactNode>;
  return (
    <Screen>
      <TabBar label="Bagian akun" tabs={ACCOUNT_TABS} value={tab} onChange={setTab} />
      {panels[tab]}
    </Screen>
  );
}

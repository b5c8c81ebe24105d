const env = import.meta.env as unknown as Record<string, string | undefined>;

export interface BuiltInAccount {
  role: 'owner' | 'cashier' | 'manager';
  name: string;
  email: string;
  password: string;
  pin: string;
}

/** What a build of the app is made for. The values stand in `.env`. */
export const buildSettings = {
  serverOrigin: new URL(setting('SERVER_ORIGIN')).origin,
  dashboardUrl: setting('DASHBOARD_URL'),
  productUrl: setting('PRODUCT_URL'),
  chatOrigin: setting('CHAT_ORIGIN'),
  builtInAccounts: [
    builtInAccount('owner', 'Owner Sorvena', 'OWNER'),
    builtInAccount('cashier', 'Kasir Demo', 'CASHIER'),
    builtInAccount('manager', 'Manajer Demo', 'MANAGER'),
  ],
} as const;

function builtInAccount(role: BuiltInAccount['role'], name: string, prefix: string): BuiltInAccount {
  return {
    role,
    name,
    email: setting(`${prefix}_EMAIL`),
    password: setting(`${prefix}_PASSWORD`),
    pin: setting(`${prefix}_PIN`),
  };
}

function setting(name: string): string {
  const value = env[`VITE_${name}`];
  if (!value) throw new Error(`Build setting VITE_${name} is missing.`);
  return value;
}

import '@/lib/older-browsers';
import '@/styles/app.css';
import '@/stores/theme.store';
import { QueryClientProvider } from '@tanstack/react-query';
import { createRoot } from 'react-dom/client';
import { followScanner } from '@/components/scanner';
import { keepFieldInView } from '@/components/ui/keep-field-in-view';
import { ignoreStrayClicks } from '@/components/ui/stray-clicks';
import { followKeys } from '@/lib/key-burst';
import { keepAppOffline } from '@/platform/offline';
import { followCommits } from './after-commit';
import { AppRoot } from './AppRoot';
import { keepFresh } from './freshness';
import { recoverLostFiles } from './lost-files';
import { clearCacheOnUserChange, createQueryClient } from './query-client';

const cache = createQueryClient();
clearCacheOnUserChange(cache);
keepFresh(cache);
followKeys();
followScanner();
ignoreStrayClicks();
keepFieldInView();
followCommits();
recoverLostFiles();

const root = document.getElementById('root');
if (!root) throw new Error('Root element tidak ditemukan');
createRoot(root).render(
  <QueryClientProvider client={cache}>
    <AppRoot />
  </QueryClientProvider>,
);
void keepAppOffline();

import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { createElement } from 'react';
import { renderToString } from 'react-dom/server';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { LoyaltySettingsPage } from './LoyaltySettingsPage';

test('samples can not be saved over a stored programme that is still being read', () => {
  const page = createElement(MemoryRouter, null, createElement(LoyaltySettingsPage));
  const html = renderToString(createElement(QueryClientProvider, { client: new QueryClient() }, page));
  expect(html).toMatch(/<button[^>]* disabled=""[^>]*>[^/]*Simpan Pengaturan/);
  expect(html).not.toContain('Silver');
});

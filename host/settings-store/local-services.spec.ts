import { expect, it, vi } from 'vitest';
import { DEFAULT_API_BASE_URL } from '../auth';
import { overDefaults } from './schema';

vi.mock('../tools/deployment', async (load: () => Promise<object>) => ({ ...(await load()), LOCAL_SERVICES: {} }));

it('takes a local build to the services that it was built for, whatever an earlier one has stored', () => {
  const { apiBaseUrl, theme } = overDefaults({ apiBaseUrl: 'https://127.0.0.1:1/idp/platform', theme: 'dark' });
  expect([apiBaseUrl, theme]).toEqual([DEFAULT_API_BASE_URL, 'dark']);
});

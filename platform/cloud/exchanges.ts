import type { Exchange } from './control/cloud-control';

export const REDIRECT_PAGE_PATH = '/orvend/login-complete.html';
export const API_BASE_PATH = '/idp/platform';
export const USAGE_EVENTS_PATH = '/v1/events';

// The first matching path counts, so a longer path must come before its own beginning.

const IDENTITY: [start: string, exchange: Exchange][] = [
  ['/.well-known/openid-configuration', 'identity.discovery'],
  ['/jwks', 'identity.keys'],
  ['/auth', 'identity.authorization'],
  ['/token/revocation', 'identity.revocation'],
  ['/token', 'identity.token'],
  [REDIRECT_PAGE_PATH, 'identity.redirect-page'],
];

const SERVICES: [start: string, exchange: Exchange][] = [
  ['/health', 'documents.health'],
  [`${API_BASE_PATH}/downloads/`, 'documents.download'],
  [`${API_BASE_PATH}/jobs/`, 'documents.poll'],
  [`${API_BASE_PATH}/`, 'documents.submit'],
  ['/ostrel-orvend-wizard/messages', 'assistant.messages'],
  ['/ostrel-orvend-wizard/status', 'assistant.status'],
  [USAGE_EVENTS_PATH, 'usage-events.batch'],
];

export const identityExchange = (path: string): Exchange => find(IDENTITY, path);

export function servicesExchange(path: string): Exchange {
  const exchange = find(SERVICES, path);
  return exchange === 'documents.poll' && path.endsWith('/result') ? 'documents.result' : exchange;
}

function find(table: [string, Exchange][], path: string): Exchange {
  return table.find(([start]) => path.startsWith(start))?.[1] ?? 'other';
}

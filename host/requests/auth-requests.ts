/*
 * Connects the page's sign-in requests to the auth manager, and its connection check to the API
 * proxy. The handlers take no argument from the page and answer with whatever the call returns.
 */
import type { AuthStatus } from '@orvend/bridge-contract';
import type { AuthManager } from '../auth';
import type { ApiProxy } from '../cloud';
import type { RequestRegistry } from './request-registry';

/** The page learns the status of the sign-in, but never gets a token. */
export function registerAuthHandlers(
  registry: RequestRegistry,
  auth: Pick<AuthManager, 'getStatus' | 'login' | 'cancelLogin' | 'logout' | 'onStatusChange'>,
  api: Pick<ApiProxy, 'verifyConnection'>,
  pushToMainWindow: (kind: 'auth:status-changed', status: AuthStatus) => void,
): void {
  registry.handle('auth:status', () => auth.getStatus());
  registry.handle('auth:login', () => auth.login());
  registry.handle('auth:cancel-login', () => auth.cancelLogin());
  registry.handle('auth:logout', () => auth.logout());
  registry.handle('auth:verify-connection', () => api.verifyConnection());
  // A change reaches the page even when no request of its own caused it, so it needn't poll the
  // status.
  auth.onStatusChange((status) => pushToMainWindow('auth:status-changed', status));
}

export type { AuthManagerDeps } from './auth-manager';
export { AuthManager } from './auth-manager';
export { deepLinkRouter, findDeepLinkArg } from './deep-link-router';
export { CLIENT_ID, DEEP_LINK_SCHEME, DEFAULT_API_BASE_URL, HEALTH_CHECK_PATH } from './sign-in-config';
export type { TokenProvider } from './token-provider';

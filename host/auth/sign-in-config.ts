import { DEPLOYMENT } from '../tools/deployment';

/** Every address of the identity provider comes from its discovery document; only the issuer is configured. */
export const ISSUER_URL = DEPLOYMENT.issuer;
/** A public client: it has no secret. */
export const CLIENT_ID = DEPLOYMENT.clientId;
/** Seeds the setting `apiBaseUrl`; the page holds a copy that must agree. */
export const DEFAULT_API_BASE_URL = DEPLOYMENT.apiBaseUrl;
/** The scheme that the operating system routes to the application. */
export const DEEP_LINK_SCHEME = DEPLOYMENT.linkScheme;
export const CALLBACK_PATH = '/callback';
/** Compared byte for byte by the identity provider with the address registered for the client. */
export const REDIRECT_URI = DEPLOYMENT.redirectPage;
export const REAUTH_PROMPT = 'login';
export const OAUTH_SCOPES = 'openid profile email offline_access';
export const HEALTH_CHECK_PATH = '/health';
export const LOGIN_TIMEOUT_MS = 5 * 60_000;
export const REFRESH_BUFFER_MS = 5 * 60_000;

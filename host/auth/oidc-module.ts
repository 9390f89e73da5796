import * as client from 'openid-client';
import * as z from 'zod';
import { LOCAL_SERVICES } from '../tools/deployment';
import { ReadableError, suspectOf } from '../tools/error-message';
import { readJson } from '../tools/read-json';
import { MAX_REPORT_BYTES, readUpTo } from '../tools/small-answer';
import { exactIdentifiers } from './identity-claims';
import { ProviderError } from './provider-error';
import { CLIENT_ID, ISSUER_URL, OAUTH_SCOPES } from './sign-in-config';

/**
 * In seconds. The client library compares ID tokens with this computer's clock, which is often hours off where two
 * systems share a machine. That a token is new shows without it: it has the nonce of this sign-in.
 */
const CLOCK_TOLERANCE = 366 * 24 * 3_600;

export interface TokenResponse {
  accessToken: string;
  refreshToken: string | undefined;
  /** Seconds. */
  expiresIn: number | undefined;
  /** The claims of the ID token, whose signature has been checked. */
  claims: Record<string, unknown> | undefined;
}

/** One sign-in: the page to open, and the exchange of its answer for tokens. The secrets of both stay inside. */
export interface AuthorizationRequest {
  url: string;
  /** Comes back with the browser's answer, and proves that it belongs to this sign-in. */
  state: string;
  exchange(callbackUrl: string): Promise<TokenResponse>;
}

/** A discovered identity provider. OAuth errors that it answers are thrown as `ProviderError`. */
export interface OidcConfig {
  authorizationRequest(redirectUri: string, prompt?: string): Promise<AuthorizationRequest>;
  /**
   * `onRenewed` hears of a new refresh token as soon as it arrives: the old one is spent from then on, even when the
   * rest of the answer turns out to be unusable.
   */
  refreshTokenGrant(refreshToken: string, onRenewed: (refreshToken: string) => void): Promise<TokenResponse>;
  tokenRevocation(refreshToken: string): Promise<void>;
}

export interface OidcModule {
  discovery(): Promise<OidcConfig>;
}

export class OpenIdModule implements OidcModule {
  /** In a local build, `httpOrigin` is the one address that may be reached over plain http. */
  constructor(
    private readonly issuerUrl = ISSUER_URL,
    private readonly clientId = CLIENT_ID,
    private readonly httpOrigin: string | null = LOCAL_SERVICES?.identityOrigin ?? null,
  ) {}

  async discovery(): Promise<OidcConfig> {
    const execute = [client.enableNonRepudiationChecks];
    // eslint-disable-next-line @typescript-eslint/no-deprecated -- marked only to stand out; `fetchFrom` narrows it down
    if (this.httpOrigin) execute.push(client.allowInsecureRequests);
    const send = fetchFrom(this.httpOrigin);
    const options = { execute, [client.customFetch]: send };
    const metadata = { [client.clockTolerance]: CLOCK_TOLERANCE };
    const config = await client.discovery(new URL(this.issuerUrl), this.clientId, metadata, client.None(), options);
    return new OpenIdConfig(config, send);
  }
}

class OpenIdConfig implements OidcConfig {
  /** Set while a refresh is under way; there is never more than one. */
  #onRenewed: ((refreshToken: string) => void) | null = null;

  constructor(
    private readonly config: client.Configuration,
    send: client.CustomFetch,
  ) {
    config[client.customFetch] = async (url, options) => {
      const response = await send(url, options);
      const renewed = this.#onRenewed && (await textIn(response.clone(), 'refresh_token'));
      if (renewed) this.#onRenewed?.(renewed);
      return response;
    };
  }

  async authorizationRequest(redirectUri: string, prompt?: string): Promise<AuthorizationRequest> {
    const verifier = client.randomPKCECodeVerifier();
    const checks = {
      pkceCodeVerifier: verifier,
      expectedState: client.randomState(),
      expectedNonce: client.randomNonce(),
    };
    const url = client.buildAuthorizationUrl(this.config, {
      redirect_uri: redirectUri,
      scope: OAUTH_SCOPES,
      code_challenge: await client.calculatePKCECodeChallenge(verifier),
      code_challenge_method: 'S256',
      state: checks.expectedState,
      nonce: checks.expectedNonce,
      ...(prompt && { prompt }),
    });
    return {
      url: url.href,
      state: checks.expectedState,
      exchange: (callbackUrl) => tokensOf(client.authorizationCodeGrant(this.config, new URL(callbackUrl), checks)),
    };
  }

  async refreshTokenGrant(refreshToken: string, onRenewed: (refreshToken: string) => void): Promise<TokenResponse> {
    this.#onRenewed = onRenewed;
    try {
      return await tokensOf(client.refreshTokenGrant(this.config, refreshToken));
    } finally {
      this.#onRenewed = null;
    }
  }

  async tokenRevocation(refreshToken: string): Promise<void> {
    await client.tokenRevocation(this.config, refreshToken, { token_type_hint: 'refresh_token' });
  }
}

/** Allows https addresses, and plain http for the one given origin. */
function fetchFrom(httpOrigin: string | null): client.CustomFetch {
  return async (url, { body, ...options }) => {
    const form = body instanceof URLSearchParams ? body : null; // the client library sends no other bodies
    if (!url.startsWith('https://') && !(httpOrigin && url.startsWith(`${httpOrigin}/`))) {
      throw new ReadableError('The sign-in service gave an address that is not secure.');
    }
    try {
      return await wholeAnswer(await fetch(url, { ...options, body: form }));
    } catch (error) {
      // The message of `fetch` for a missing network doesn't help a person; time-outs keep their own error.
      if (!(error instanceof TypeError)) throw error;
      throw new ReadableError(`The sign-in service could not be reached. Check ${suspectOf(error)}.`, { cause: error });
    }
  };
}

/** Reads what is small if it is what it should be, and nothing that has no end. */
async function wholeAnswer(response: Response): Promise<Response> {
  // Node.js reads a body chunk by chunk, which the type declarations for browsers don't say.
  const body = response.body as unknown as AsyncIterable<Uint8Array> | null;
  if (!body) return response;
  const { bytes, isWhole } = await readUpTo(MAX_REPORT_BYTES, body);
  if (isWhole) return new Response(new Uint8Array(bytes), response);
  throw new ReadableError('The sign-in service gave an answer that is too long.');
}

async function tokensOf(
  grant: Promise<client.TokenEndpointResponse & client.TokenEndpointResponseHelpers>,
): Promise<TokenResponse> {
  const response = await grant.catch(async (error: unknown) => {
    throw (await providerErrorIn(error)) ?? error;
  });
  const claims = response.claims();
  return {
    accessToken: response.access_token,
    refreshToken: response.refresh_token,
    expiresIn: response.expires_in,
    claims: claims && { ...claims, ...exactIdentifiers(response.id_token ?? '') },
  };
}

async function providerErrorIn(error: unknown): Promise<ProviderError | null> {
  if (error instanceof client.AuthorizationResponseError) return new ProviderError(error.error, null);
  if (error instanceof client.ResponseBodyError) return new ProviderError(error.error, error.status);
  if (error instanceof client.WWWAuthenticateChallengeError) {
    // For a 401 with this header the client library doesn't read the body, where the OAuth error stands.
    const code = await textIn(error.response, 'error');
    if (code) return new ProviderError(code, error.status);
  }
  return null;
}

/** One text member of a JSON answer; null when the member is missing or the answer is no JSON. */
async function textIn(response: Response, member: string): Promise<string | null> {
  const form = z.object({ [member]: z.string() });
  return readJson(await response.text().catch(() => ''), form)?.[member] ?? null;
}

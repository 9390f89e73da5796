import type { IncomingMessage } from 'node:http';
import type { Configuration, Grant, KoaContextWithOIDC, Provider } from 'oidc-provider';
import type { Person, Tokens } from '../control/cloud-control';
import type { Visit } from '../http';
import { Accounts, claimsOf } from './accounts';
import type { Account } from './accounts';
import { IdentityStore } from './identity-store';
import { errorPage, readSignInForm, signInPage } from './sign-in-page';

export interface IdentityOptions {
  issuer: string;
  clientId: string;
  redirectPage: string;
  /** The content of the page at `redirectPage`. */
  redirectPageText: () => Promise<string>;
  accessTokenSeconds: number;
  folder: string;
}

const SCOPES = 'openid profile email offline_access';
const DAY = 24 * 60 * 60;

const PAGE_HEADERS = {
  'content-type': 'text/html; charset=utf-8',
  'cache-control': 'no-store',
  'content-security-policy':
    "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
  'referrer-policy': 'no-referrer',
};

export class IdentityService {
  readonly #visits = new WeakMap<IncomingMessage, Visit>();
  readonly #answer: ReturnType<Provider['callback']>;

  private constructor(
    private readonly options: IdentityOptions,
    private readonly store: IdentityStore,
    private readonly accounts: Accounts,
    private readonly provider: Provider,
  ) {
    provider.use(async (context, next) => {
      await next();
      const visit = this.#visits.get(context.req);
      const body = (context as Partial<KoaContextWithOIDC>).oidc?.body;
      if (visit && body) visit.log.body = body;
    });
    this.#answer = provider.callback();
  }

  static async open(options: IdentityOptions): Promise<IdentityService> {
    const store = await IdentityStore.open(options.folder);
    const accounts = new Accounts(store.adapter('Account'));
    const { Provider } = await loadLibrary();
    const provider = new Provider(options.issuer, await configuration(options, store, accounts));
    return new IdentityService(options, store, accounts, provider);
  }

  async handle(visit: Visit): Promise<void> {
    const { request, response, url } = visit;
    if (url.pathname === new URL(this.options.redirectPage).pathname) {
      const text = await this.options.redirectPageText();
      response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'referrer-policy': 'no-referrer' });
      response.end(text);
      return;
    }
    if (url.pathname.startsWith('/sign-in/')) {
      await this.#signIn(visit);
      return;
    }
    this.#visits.set(request, visit);
    await this.#answer(request, response);
  }

  /** The person to whom a valid token belongs. */
  async personOf(accessToken: string): Promise<Account | undefined> {
    const token = await this.provider.AccessToken.find(accessToken);
    return token && this.accounts.find(token.accountId);
  }

  async tokensFor(person: Person): Promise<Tokens> {
    const account = await this.accounts.remember(person);
    const client = await this.provider.Client.find(this.options.clientId);
    if (!client) throw new Error('The client is not registered.');
    const grantId = await grantFor(this.provider, account.id, client.clientId).save();
    const common = { client, accountId: account.id, grantId, scope: SCOPES, gty: 'authorization_code' };
    const [accessToken, refreshToken] = await Promise.all([
      new this.provider.AccessToken(common).save(),
      new this.provider.RefreshToken(common).save(),
    ]);
    return { accessToken, refreshToken };
  }

  async acceptsRefreshToken(refreshToken: string): Promise<boolean> {
    const found = await this.provider.RefreshToken.find(refreshToken);
    return found !== undefined && !found.consumed;
  }

  expireAccessTokens(): Promise<void> {
    return this.store.removeAll('AccessToken');
  }

  close(): Promise<void> {
    return this.store.save();
  }

  async #signIn({ request, response }: Visit): Promise<void> {
    const showPage = (status: number, html: string): void => {
      response.writeHead(status, PAGE_HEADERS);
      response.end(html);
    };
    try {
      const details = await this.provider.interactionDetails(request, response);
      const known = details.session?.accountId ? await this.accounts.find(details.session.accountId) : undefined;
      if (request.method !== 'POST') {
        showPage(200, signInPage(known ?? { name: '', email: '' }));
        return;
      }

      const form = await readSignInForm(request);
      if (form.cancelled) {
        const refusal = { error: 'access_denied', error_description: 'The person did not sign in.' };
        await this.provider.interactionFinished(request, response, refusal);
        return;
      }
      if (form.problem) {
        showPage(422, signInPage(form.person, form.problem));
        return;
      }

      const account = await this.accounts.remember(form.person);
      if (details.session && known?.id !== account.id) {
        // Somebody else signs in: the browser's earlier session ends here, else the provider asks about it first.
        await (await this.provider.Session.findByUid(details.session.uid))?.destroy();
        details.session = undefined;
        await details.save(details.exp - Math.floor(Date.now() / 1000));
      }
      await this.provider.interactionFinished(request, response, { login: { accountId: account.id } });
    } catch (error) {
      if (!(error instanceof Error && error.name === 'SessionNotFound')) throw error;
      showPage(400, errorPage('This sign-in has expired', 'Start it again from Ostrel Orvend.'));
    }
  }
}

/** Hides the library's warning about Node.js 20, on which everything that is used here works. */
async function loadLibrary(): Promise<{ Provider: typeof Provider }> {
  const { warn } = console;
  console.warn = () => undefined;
  try {
    return await import('oidc-provider');
  } finally {
    console.warn = warn;
  }
}

async function configuration(
  options: IdentityOptions,
  store: IdentityStore,
  accounts: Accounts,
): Promise<Configuration> {
  const keys = await store.keys();
  return {
    adapter: store.adapter,
    jwks: { keys: [keys.signing] },
    cookies: { keys: [keys.cookies] },
    clients: [
      {
        client_id: options.clientId,
        client_name: 'Ostrel Orvend',
        token_endpoint_auth_method: 'none',
        redirect_uris: [options.redirectPage],
        grant_types: ['authorization_code', 'refresh_token'],
        response_types: ['code'],
      },
    ],
    claims: {
      openid: ['sub', 'ostrel_user_id', 'ostrel_account_id'],
      email: ['email', 'email_verified'],
      profile: ['name'],
    },
    // Puts name and email address into the ID token, so that the application needs no further request for them.
    conformIdTokenClaims: false,
    features: {
      devInteractions: { enabled: false },
      revocation: { enabled: true, allowedPolicy: (_context, client, token) => token.clientId === client.clientId },
    },
    findAccount: async (_context, id) => {
      const account = await accounts.find(id);
      return account && { accountId: id, claims: () => claimsOf(account) };
    },
    interactions: { url: (_context, interaction) => `/sign-in/${interaction.uid}` },
    // The provider drops `offline_access` without a consent page; the application counts on a refresh token.
    issueRefreshToken: () => true,
    expiresWithSession: () => false,
    // One grant for each sign-in: revoking a token ends that sign-in and no other one of the same browser.
    loadExistingGrant: async ({ oidc }) => {
      const { account, client, provider } = oidc;
      if (!account || !client) return undefined;
      const grant = grantFor(provider, account.accountId, client.clientId);
      await grant.save();
      return grant;
    },
    renderError: (context, out) => {
      context.set(PAGE_HEADERS);
      context.body = errorPage('Signing in did not work', out.error_description ?? out.error);
    },
    ttl: {
      AccessToken: options.accessTokenSeconds,
      // Somebody may first read the browser's question whether to open the application.
      AuthorizationCode: 10 * 60,
      IdToken: 60 * 60,
      Interaction: 60 * 60,
      Session: 14 * DAY,
      Grant: 365 * DAY,
      RefreshToken: 365 * DAY,
    },
  };
}

function grantFor(provider: Provider, accountId: string, clientId: string): Grant {
  const grant = new provider.Grant({ accountId, clientId });
  grant.addOIDCScope(SCOPES);
  return grant;
}

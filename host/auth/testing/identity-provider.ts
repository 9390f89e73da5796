import { generateKeyPairSync } from 'node:crypto';
import { createServer } from 'node:http';
import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import Provider from 'oidc-provider';
import { CLIENT_ID, DEEP_LINK_SCHEME, REDIRECT_URI } from '../sign-in-config';

const ACCOUNT = 'ada';
const SCOPES = 'openid profile email offline_access';

function newKey(): { signing: object; published: object } {
  const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 });
  const name = { kid: 'signing-key', use: 'sig', alg: 'RS256' };
  return {
    signing: { ...privateKey.export({ format: 'jwk' }), ...name },
    published: { ...publicKey.export({ format: 'jwk' }), ...name },
  };
}

/** A certified identity provider on a free port, with rotating refresh tokens, and a browser to sign in with. */
export class IdentityProvider {
  /** Answers a request in place of the provider when it returns true. */
  intercept: (request: IncomingMessage, response: ServerResponse) => boolean = () => false;
  /** Paths asked for. */
  readonly requests: string[] = [];
  /** How often a person had to sign in on the page. */
  signIns = 0;
  /** The error that the sign-in page ends with; null signs in. */
  refusal: string | null = null;
  #cookies = new Map<string, string>();

  private constructor(
    private readonly server: Server,
    private readonly port: number,
    private readonly provider: Provider,
  ) {}

  static async start(): Promise<IdentityProvider> {
    const server = createServer();
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    const { port } = server.address() as AddressInfo;
    const provider = new Provider(`http://127.0.0.1:${port}`, {
      jwks: { keys: [newKey().signing] },
      cookies: { keys: ['only for this test'] },
      clients: [
        {
          client_id: CLIENT_ID,
          token_endpoint_auth_method: 'none',
          redirect_uris: [REDIRECT_URI],
          grant_types: ['authorization_code', 'refresh_token'],
        },
      ],
      claims: { openid: ['sub', 'ostrel_user_id', 'ostrel_account_id'], email: ['email'], profile: ['name'] },
      conformIdTokenClaims: false,
      features: { devInteractions: { enabled: false }, revocation: { enabled: true, allowedPolicy: () => true } },
      findAccount: (_context, id) => ({
        accountId: id,
        claims: () => ({
          sub: id,
          ostrel_user_id: '-9007199254740993123',
          ostrel_account_id: '9007199254740993',
          email: 'ada@example.com',
          name: 'Ada Moss',
        }),
      }),
      interactions: { url: (_context, interaction) => `/sign-in/${interaction.uid}` },
      issueRefreshToken: () => true,
      rotateRefreshToken: true,
      loadExistingGrant: async ({ oidc }) => {
        const grant = new oidc.provider.Grant({ accountId: ACCOUNT, clientId: CLIENT_ID });
        grant.addOIDCScope(SCOPES);
        await grant.save();
        return grant;
      },
      ttl: { AccessToken: 600, IdToken: 600, Session: 3600, Interaction: 600, Grant: 3600, RefreshToken: 3600 },
    });
    const started = new IdentityProvider(server, port, provider);
    const answer = provider.callback();
    server.on('request', (request, response) => {
      started.requests.push(request.url ?? '');
      if (started.intercept(request, response)) return;
      if (request.url?.startsWith('/sign-in/')) void started.#signInPage(request, response);
      else void answer(request, response);
    });
    return started;
  }

  get issuer(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  /** Opens a sign-in page as a browser does and answers the link that the redirect page would open. */
  async browse(address: string): Promise<string> {
    let next = new URL(address);
    while (!next.href.startsWith(REDIRECT_URI)) {
      const cookie = [...this.#cookies].map(([name, value]) => `${name}=${value}`).join('; ');
      const response = await fetch(next, { redirect: 'manual', headers: { cookie } });
      for (const line of response.headers.getSetCookie()) {
        const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? [];
        this.#cookies.set(name, value);
      }
      const location = response.headers.get('location');
      if (!location) throw new Error(`The provider shows a page: ${response.status} ${await response.text()}`);
      next = new URL(location, next);
    }
    return `${DEEP_LINK_SCHEME}:/callback${next.search}`;
  }

  /** Whether the provider still knows this refresh token. */
  async accepts(refreshToken: string): Promise<boolean> {
    const found = await this.provider.RefreshToken.find(refreshToken);
    return found !== undefined && !found.consumed;
  }

  /** As if the machine lost its network; `reconnect` brings the same provider back. */
  async disconnect(): Promise<void> {
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  async reconnect(): Promise<void> {
    await new Promise<void>((resolve) => this.server.listen(this.port, '127.0.0.1', resolve));
  }

  failOnce(path: string): void {
    this.intercept = (request, response) => {
      if (request.url !== path) return false;
      this.intercept = () => false;
      response.writeHead(503).end();
      return true;
    };
  }

  /** Publishes a key that has signed nothing under the name of the one in use. */
  replaceKeys(): void {
    this.intercept = (request, response) => {
      if (request.url !== '/jwks') return false;
      response.writeHead(200, { 'content-type': 'application/json' });
      response.end(JSON.stringify({ keys: [newKey().published] }));
      return true;
    };
  }

  async #signInPage(request: IncomingMessage, response: ServerResponse): Promise<void> {
    this.signIns += 1;
    const result = this.refusal ? { error: this.refusal } : { login: { accountId: ACCOUNT } };
    await this.provider.interactionFinished(request, response, result);
  }
}

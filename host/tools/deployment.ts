/** The addresses this build speaks to; the build writes them in from one file of `deployments/`. */
export interface Deployment {
  name: string;
  /** OpenID Connect issuer. */
  issuer: string;
  clientId: string;
  /** The static page that forwards a finished sign-in to the application. */
  redirectPage: string;
  /** Private URL scheme, in reverse-domain form. */
  linkScheme: string;
  apiBaseUrl: string;
  usageEvents: { dev: string; prod: string };
}

/**
 * The services on this machine that a local build may reach although the address guard refuses loopback hosts.
 * Null in every other build, where the code behind it is left out.
 */
export interface LocalServices {
  /** Host and port of the documents, assistant and usage-event services, for example "127.0.0.1:47381". */
  host: string;
  /** Origin of the identity provider, the one address that may be plain http. */
  identityOrigin: string;
  /** PEM certificate of the authority that signed the services' certificate. */
  certificateAuthority: string;
}

declare const __DEPLOYMENT__: Deployment;
declare const __LOCAL_SERVICES__: LocalServices | null;

export const DEPLOYMENT: Deployment = __DEPLOYMENT__;
export const LOCAL_SERVICES: LocalServices | null = __LOCAL_SERVICES__;

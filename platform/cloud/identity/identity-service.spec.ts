import * as openid from 'openid-client';
import { describe, expect, it } from 'vitest';
import { signInAsPerson } from '..';
import { useCloud } from '../testing/use-cloud';

const ADA = { name: 'Ada Lovelace', email: 'ada@example.com' };

describe('identity service', () => {
  const services = useCloud();

  async function signIn(person = ADA, cookies = new Map<string, string>(), prompt?: string) {
    const { cloud } = services;
    // eslint-disable-next-line @typescript-eslint/no-deprecated -- plain http is right on the loopback address
    const plainHttp = openid.allowInsecureRequests;
    const config = await openid.discovery(new URL(cloud.issuer), cloud.clientId, undefined, openid.None(), {
      execute: [plainHttp],
    });
    const verifier = openid.randomPKCECodeVerifier();
    const state = openid.randomState();
    const nonce = openid.randomNonce();
    const url = openid.buildAuthorizationUrl(config, {
      redirect_uri: cloud.redirectPage,
      scope: 'openid profile email offline_access',
      code_challenge: await openid.calculatePKCECodeChallenge(verifier),
      code_challenge_method: 'S256',
      state,
      nonce,
      ...(prompt && { prompt }),
    });
    openid.enableNonRepudiationChecks(config);
    const callback = await signInAsPerson(url.href, person, cookies);
    const tokens = await openid.authorizationCodeGrant(config, new URL(callback), {
      pkceCodeVerifier: verifier,
      expectedState: state,
      expectedNonce: nonce,
    });
    return { config, tokens, callback };
  }

  it('signs a person in, with name, address and long identifiers in the signed ID token', async () => {
    const { cloud } = services;
    const { tokens, callback } = await signIn();
    expect(callback.startsWith(`${cloud.redirectPage}?`)).toBe(true);
    expect(tokens.refresh_token).toBeTruthy();
    expect(tokens.expires_in).toBe(3600);
    expect(tokens.claims()).toMatchObject({
      iss: cloud.issuer,
      aud: cloud.clientId,
      name: ADA.name,
      email: ADA.email,
      ostrel_user_id: expect.stringMatching(/^-?\d{15,19}$/),
      ostrel_account_id: expect.stringMatching(/^-?\d{15,19}$/),
    });
  });

  it('keeps people signed in over a restart, and rotates refresh tokens', async () => {
    const { tokens, config } = await signIn();
    await services.restart();

    const renewed = await openid.refreshTokenGrant(config, tokens.refresh_token!);
    expect(renewed.refresh_token).not.toBe(tokens.refresh_token);
    expect(renewed.claims()).toMatchObject({ email: ADA.email });
    await expect(openid.refreshTokenGrant(config, tokens.refresh_token!)).rejects.toMatchObject({
      error: 'invalid_grant',
      status: 400,
    });
  });

  it('reuses the browser session, asks again on prompt=login, and lets somebody else take over', async () => {
    const browser = new Map<string, string>();
    const first = await signIn(ADA, browser);
    const nobody = { name: '', email: '' };
    expect((await signIn(nobody, browser)).tokens.claims()?.email).toBe(ADA.email);

    const grace = { name: 'Grace Hopper', email: 'grace@example.com' };
    expect((await signIn(grace, browser, 'login')).tokens.claims()).toMatchObject(grace);
    // The first person's sign-in is still valid after the second person has signed in.
    await openid.refreshTokenGrant(first.config, first.tokens.refresh_token!);
  });

  it('ends exactly the sign-in whose token is revoked', async () => {
    const browser = new Map<string, string>();
    const first = await signIn(ADA, browser);
    const second = await signIn(ADA, browser);
    await openid.tokenRevocation(first.config, first.tokens.refresh_token!, { token_type_hint: 'refresh_token' });
    await expect(openid.refreshTokenGrant(first.config, first.tokens.refresh_token!)).rejects.toMatchObject({
      error: 'invalid_grant',
    });
    await openid.refreshTokenGrant(second.config, second.tokens.refresh_token!);
  });
});

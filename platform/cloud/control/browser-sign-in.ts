import type { Person } from './cloud-control';

/**
 * Does what a person does in the browser: opens the address, fills in the sign-in page when one comes, and follows
 * every redirect. Gives the address of the redirect page with its query; `cookies` keeps a browser's session.
 */
export async function signInAsPerson(
  authorizationUrl: string,
  person: Person,
  cookies = new Map<string, string>(),
): Promise<string> {
  const visit = async (url: string, form?: Record<string, string>): Promise<Response> => {
    const response = await fetch(url, {
      redirect: 'manual',
      headers: { cookie: [...cookies].map((cookie) => cookie.join('=')).join('; ') },
      ...(form && { method: 'POST', body: new URLSearchParams(form) }),
    });
    for (const cookie of response.headers.getSetCookie()) {
      const [name = '', value = ''] = cookie.split(';', 1)[0]?.split(/=(.*)/s) ?? [];
      if (value) cookies.set(name, value);
      else cookies.delete(name);
    }
    return response;
  };

  let url = authorizationUrl;
  let response = await visit(url);
  for (let hop = 0; hop < 10; hop += 1) {
    const location = response.headers.get('location');
    if (location) {
      url = new URL(location, url).href;
      if (/[?&](code|error)=/.test(url)) return url;
      response = await visit(url);
    } else if (response.ok && new URL(url).pathname.startsWith('/sign-in/')) {
      response = await visit(url, { ...person, action: 'sign-in' });
    } else {
      throw new Error(`Signing in stopped at ${url}: ${response.status} ${await response.text()}`);
    }
  }
  throw new Error('Signing in never ended.');
}

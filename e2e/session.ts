import { ensureSessionServices } from '../scripts/session-services.mjs';

/** Gives the tests a session bus of their own, on which they stand in for the desktop's panel and notifications. */
export default async function setup(): Promise<() => Promise<void>> {
  const session = await ensureSessionServices();
  Object.assign(process.env, session.env);
  return session.stop;
}

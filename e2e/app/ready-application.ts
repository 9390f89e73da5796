import type { Page } from 'playwright-core';
import { Application } from './application';
import type { Hands } from './hands';

const ANA = { name: 'Ana Costa', email: 'ana.costa@example.com' };

/** The application after its first-run setup, with these settings. */
export function afterSetup(home: string, env: NodeJS.ProcessEnv = {}, settings: object = {}): Application {
  const application = new Application(home, { env });
  application.furnish(settings);
  return application;
}

/** Signs in with the button of the banner above the pages. */
export async function signIn(application: Application, page: Page, { press }: Pick<Hands, 'press'>): Promise<void> {
  const button = page.getByRole('button', { name: 'Sign in', exact: true }).first();
  await press(button);
  await application.signInWithBrowser(ANA);
  await button.waitFor({ state: 'detached' });
}

/*
 * Builds applications that skip the first-run setup, settings for workflows that run by
 * themselves, and the sign-in that tests share. `afterSetup` writes the settings but starts
 * nothing, so the caller opens the application and then passes its page to `signIn`.
 */
import type { WatchFolderConfig } from '@orvend/bridge-contract';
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

export const DEBOUNCE_MS = 200;

/** Settings with automatic workflows, each with its name, documents folder and results folder. */
export function automatic(...workflows: readonly (readonly [string, string, string])[]) {
  const steps = [{ blockMethod: 'flatten', blockName: 'Flatten PDF', parameterValues: {} }];
  const createdAt = '2026-01-01T00:00:00.000Z';
  return {
    executionMode: 'local',
    savedWorkflows: workflows.map(([name, sourceFolder, destFolder]) => ({
      ...{ id: name, name, sourceFolder, destFolder, stepCount: 1, lastSavedAt: createdAt },
      ...{ mode: 'auto', watchEnabled: true, document: { id: name, name, steps, schemaVersion: 3 } },
    })),
    watchFolders: workflows.map(([name, watchPath, destPath]): WatchFolderConfig => ({
      ...{ id: name, workflowId: name, workflowName: name, watchPath, destPath },
      ...{ enabled: true, debounceMs: DEBOUNCE_MS, createdAt },
    })),
  };
}

/** Signs in with the button of the banner above the pages. */
export async function signIn(application: Application, page: Page, { press }: Pick<Hands, 'press'>): Promise<void> {
  // The page can have more than one such button. As the locator is looked up anew, the wait at the
  // end lasts until none is left.
  const button = page.getByRole('button', { name: 'Sign in', exact: true }).first();
  // The press comes first, as it starts the sign-in that the browser then completes.
  await press(button);
  await application.signInWithBrowser(ANA);
  await button.waitFor({ state: 'detached' });
}

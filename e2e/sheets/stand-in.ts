/*
 * Gives a page a replacement for the application's bridge, with answers from a table. A call to
 * `invoke` in the page goes to a function in the test process, which looks up the kind of request
 * and sends the result back.
 */
import type { RequestKind } from '@orvend/bridge-contract';
import type { Page } from 'playwright-core';
import type { Answers } from '../../libs/bridge/data-access/testing/main-process';

export type { Answers };

/** Adds `window.orvendAPI` to the page before any script runs. Requests without an answer return undefined. */
export async function standIn(page: Page, answers: Answers): Promise<void> {
  await page.exposeFunction('sheetsAnswer', async (kind: RequestKind, argument: unknown) => {
    const answer: unknown = answers[kind];
    // An Error in the table makes the request fail in the page, while a function is called with
    // the request's argument.
    if (answer instanceof Error) throw answer;
    return typeof answer === 'function' ? (answer as (argument: unknown) => unknown)(argument) : answer;
  });
  await page.addInitScript(() => {
    const asked = window as unknown as { sheetsAnswer: (kind: string, argument?: unknown) => Promise<unknown> };
    const orvendAPI = {
      invoke: (kind: string, argument?: unknown) => asked.sheetsAnswer(kind, argument),
      send: () => undefined,
      // Returns a function, as callers may want to stop listening, but no event is ever delivered.
      on: () => () => undefined,
      getVersion: () => Promise.resolve('1.0.0'),
      platform: 'linux',
    };
    Object.assign(window, { orvendAPI });
  });
}

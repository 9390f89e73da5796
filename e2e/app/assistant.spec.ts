/*
 * Drives the built application's assistant through its window, with local cloud services whose
 * answers a test can delay, break or script. `open` starts and signs in an application for each
 * test and returns helpers bound to its page, while the cloud control and the screen are shared by
 * all tests. After each test the application quits and the services behave again, so neither a
 * window nor a fault carries over. The tests judge the outcome by the steps on the workflow's
 * cards, by texts in the chat and by files on disk.
 */
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { LLM_STREAM_IDLE_TIMEOUT_MS } from '../../host/cloud/llm-records';
import { useTempFolder } from '../../host/testing/temp-folder';
import { connectControl } from '../../platform/cloud';
import type { CloudControl, Misbehaviour, ScriptedAnswer } from '../../platform/cloud';
import { protectedDocument } from '../../platform/cloud/documents/testing/samples';
import { readDeployment } from '../../scripts/deployment.mjs';
import { letter } from '../runs/documents';
import type { Application } from './application';
import { eventually } from './application';
import type { Hands } from './hands';
import { keyboard, mouse } from './hands';
import { afterSetup, signIn } from './ready-application';
import { Screen } from './screen';
import { useServices } from './use-services';

const { issuer } = readDeployment('local') as { issuer: string };

const inHome = useTempFolder();
useServices('--control');
let cloud: CloudControl;
let screen: Screen;
let application: Application | undefined;

beforeAll(async () => {
  cloud = connectControl(issuer);
  screen = await Screen.open();
});
// Runs after a failed test too, which may have left a fault in place. The `?.` covers a failure
// before the first application was made.
afterEach(async () => {
  await application?.quit();
  await cloud.behave();
});
afterAll(async () => {
  screen.close();
});

/** Opens the application for a person who is signed in, and returns helpers for what its window shows. */
async function open({ press, type }: Hands, env: NodeJS.ProcessEnv = {}) {
  // `Application` asks for a headless window by default; this entry replaces that, since it is
  // spread later. `env` comes last and can override both.
  application = afterSetup(inHome(), { ...screen.env, ORVEND_HEADLESS: '', ...env });
  const page = await application.open();
  // `exact` applies to names given as strings; Playwright ignores it for regular expressions,
  // which may match a part of the name.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  const chat = page.getByRole('log', { name: 'Chat' });
  await signIn(application, page, { press });
  return {
    page,
    button,
    chat,
    link: (name: string) => page.getByRole('link', { name, exact: true }),
    say: async (text: string) => {
      await type(page.getByRole('textbox', { name: 'Message' }), text);
      await page.keyboard.press('Enter');
    },
    // Compares the whole list, numbers included, until it fits: for 'Flatten PDF' and 'Optimize
    // PDF' it expects '1. Flatten PDF' and '2. Optimize PDF'. A surplus step or another order
    // therefore fails.
    expectSteps: (...names: string[]) =>
      expect.poll(() => stepsOf(page)).toEqual(names.map((name, i) => `${i + 1}. ${name}`)),
  };
}

/**
 * Reads the cards present at this moment without waiting, and gives an empty list if there are
 * none, so callers have to poll.
 */
const stepsOf = (page: Page) =>
  page.locator('orvend-workflow-step-card .name').evaluateAll((names) => names.map((name) => name.textContent));

// One of the two letters is protected, so the first run yields one result and one failure. The
// rest of the test has the assistant explain that failure, add the step that unlocks the letter
// and retry this one file.
it('builds, runs, explains and mends what somebody describes by keyboard alone', async () => {
  const { press, type } = keyboard;
  const documents = inHome('Letters');
  mkdirSync(documents);
  writeFileSync(join(documents, 'Open.pdf'), await letter('Open'));
  writeFileSync(join(documents, 'Locked.pdf'), protectedDocument(await letter('Locked')));
  const { page, button, link, chat, say, expectSteps } = await open(keyboard);

  await press(button('Choose folder'));
  // The folder is chosen in a dialog outside the page, hence through `screen`.
  await screen.pick('Select a folder', documents);
  await button('Letters · 2 files').waitFor();
  const box = page.getByRole('textbox', { name: 'Describe what should happen to your documents' });
  await type(box, 'Flatten my letters and make them small');
  await press(button('Build workflow'));
  await expectSteps('Flatten PDF', 'Optimize PDF');
  await chat.getByText('ADDED 2 STEPS').waitFor();

  await say('Run it');
  await chat.getByText('Where should the results go?').waitFor();
  await press(chat.getByRole('button', { name: /^A new folder/ }));
  // The explanation has to be there before the folder is read, as it shows that the run has dealt
  // with the locked letter.
  await chat.getByText('locked, so no step can change it').waitFor();
  expect(readdirSync(join(documents, 'Processed'))).toEqual(['Open.pdf']);
  await press(chat.getByRole('button', { name: 'Not now' }));

  await press(link('History'));
  await press(button('Open run of Flatten and compress'));
  await press(button('Ask Ostrel Assistant to help fix this'));
  await chat.getByText('Add Unprotect PDF before step 1').waitFor();
  await press(button('Add it'));
  await expectSteps('Unprotect PDF', 'Flatten PDF', 'Optimize PDF');
  await type(page.getByRole('textbox', { name: 'Password' }), 'owner');
  await press(button('Save'));
  await press(button('Retry this file'));
  // Here the test waits for the file itself. The names are sorted afterwards because `readdirSync`
  // promises no order.
  await eventually(() => existsSync(join(documents, 'Processed/Locked.pdf')), 'the result of the locked letter');
  expect(readdirSync(join(documents, 'Processed')).sort()).toEqual(['Locked.pdf', 'Open.pdf']);
});

it('builds what each of its own suggestions says', async () => {
  const { press } = mouse;
  const { button, link, expectSteps } = await open(mouse);
  // In each row the first entry finds the suggestion's button and the others are the steps it
  // should lead to, in order.
  for (const [suggestion, ...steps] of [
    [/^Build a workflow that compresses/, 'Optimize PDF', 'Merge PDFs'],
    [/^OCR scanned documents/, 'OCR', 'Find personal information', 'Redact PDF'],
    [/^Convert Word documents/, 'Word, Excel or PowerPoint to PDF', 'Watermark PDF'],
  ] as const) {
    await press(link('Home'));
    await press(button('Blank workflow Add steps yourself'));
    await press(button('describe it to the assistant'));
    await press(button(suggestion));
    await expectSteps(...steps);
  }
});

it('begins what was typed on Home once it is done elsewhere', async () => {
  const { press, type } = mouse;
  const { page, button, link, chat, expectSteps } = await open(mouse);
  const describe = async (text: string) => {
    await press(link('Home'));
    await type(page.getByRole('textbox', { name: 'Describe what should happen to your documents' }), text);
    await page.keyboard.press('Enter');
    await chat.getByText(text).waitFor();
  };
  // Holds up a single request, so the first chat is still busy when the second description arrives
  // and has to wait its turn.
  await cloud.misbehave('assistant.messages', { kind: 'delay', ms: 12_000 }, { times: 1 });
  await describe('Flatten them');
  await describe('Merge them');
  await chat.getByText('The assistant is still at work in another chat.').waitFor();
  await expectSteps('Merge PDFs');
  // Goes back to the first workflow, to show that its delayed answer ended up there and not in the
  // one opened after it.
  await press(link('Home'));
  await press(button('Flatten'));
  await expectSteps('Flatten PDF');
});

/** Code for the main process that shortens the time limit for a silent service from 90 to 10 seconds. */
const impatience = encodeURIComponent(`
  const { setTimeout } = globalThis;
  globalThis.setTimeout = (action, ms, ...rest) =>
    setTimeout(action, ms === ${LLM_STREAM_IDLE_TIMEOUT_MS} ? 10_000 : ms, ...rest);
`);
/**
 * Node loads the script before the main program, so the timer is replaced in time. The encoding
 * also keeps spaces out of the value, at which Node would split the options.
 */
const IMPATIENT = { NODE_OPTIONS: `--import data:text/javascript,${impatience}` };

const answer = (status: number): Misbehaviour => ({ kind: 'answer', status, body: { title: 'Sorry' } });
const UNAVAILABLE = "The assistant isn't available right now.";

// Each round starts a blank workflow, provokes one failure, waits for its card, restores the
// service and lets the request succeed. Entries with a `kind` disturb the connection or the HTTP
// answer; those with `lines` script what the assistant streams.
it('shows each failure of the service in its card, and then goes on where it was', async () => {
  const { press } = mouse;
  // The shortened limit matters for the `silence` row, which would otherwise take 90 seconds to
  // show its card.
  const { button, link, chat, say, expectSteps } = await open(mouse, IMPATIENT);
  const line = (type: string, more: object = {}) => ({ type, ...more });
  const refusal = line('message-stop', { stopReason: 'refusal', content: [] });
  for (const [failure, title] of [
    [answer(401), "You're signed out."],
    [answer(426), 'This version of Ostrel Orvend is too old for the assistant.'],
    [answer(429), UNAVAILABLE],
    [answer(503), UNAVAILABLE],
    [{ kind: 'cut', afterBytes: 60 }, UNAVAILABLE],
    [{ lines: [line('message-start'), refusal] }, "The assistant can't help with that."],
    [{ lines: ['<html>', '7'] }, UNAVAILABLE],
    [{ kind: 'silence' }, 'The assistant stopped responding.'],
  ] satisfies [Misbehaviour | ScriptedAnswer, string][]) {
    await press(link('Home'));
    await press(button('Blank workflow Add steps yourself'));
    await press(button('describe it to the assistant'));
    // HTTP failures are caused only after the first request, so that the service has already added a step.
    if ('kind' in failure) await cloud.misbehave('assistant.messages', failure, { after: 1 });
    else await cloud.scriptAssistant([failure]);
    await say('Flatten them');
    await chat.getByText(title).waitFor();
    // Has to come before the retry, which could otherwise meet the same fault again.
    await cloud.behave();
    const retry = chat.getByRole('button', { name: 'Try again' });
    // `isVisible` answers at once, which is enough because the card's title is already on screen.
    // Where the card offers no retry, the message is sent again.
    if (await retry.isVisible()) await press(retry);
    else await say('Flatten them');
    await chat.getByText('now does this').waitFor();
    // The turn has ended once Stop is gone. Checking the steps after that also catches a second
    // 'Flatten PDF', added by a retry that repeats what was done before the failure.
    await button('Stop').waitFor({ state: 'detached' });
    await expectSteps('Flatten PDF');
  }
});

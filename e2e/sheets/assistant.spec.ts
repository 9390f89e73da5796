/*
 * Checks where the keyboard focus goes and how evenly frames follow each other while a reply
 * grows, both in one page opened before the tests. The first test works the panel by keys alone
 * and reads the focused element after each step. The second puts a long conversation into the same
 * page with `stage`, so it starts from whatever the first one left there.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import type { StageWindow } from './assistant-states';
import { ASSISTANT_SCENES, replied, said, stage } from './assistant-states';
import { launchBrowser, openState } from './open-state';
import { STATES } from './states';

/** Tests the assistant's panel in a real browser for what pictures can't show. */
let browser: Browser;
/**
 * Shared by both tests and not reset between them.
 */
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
  page = await openState(browser, inject('sheets'), STATES['assistant-button']!);
});
afterAll(() => browser.close());

/**
 * Gives the label of the focused element, or its tag name if it has none. Focus that got lost
 * therefore shows up as "BODY".
 */
const focused = () =>
  page.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.tagName);
/**
 * Focuses the button before it presses Enter, so the focus starts from that button, as it does for
 * someone without a mouse.
 */
const pressByKey = async (name: string) => {
  await page.getByRole('button', { name, exact: true }).press('Enter');
};

it('assistant: never loses the keyboard', async () => {
  await pressByKey('Ostrel Assistant');
  await expect.poll(focused).toBe('Message');
  await page.keyboard.press('Shift+Tab');
  // Sends the last suggestion, whose button then disappears.
  await page.keyboard.press('Enter');
  // Waits for the outcome of sending, since the focus is then read just once, without polling.
  await page.getByRole('button', { name: 'Try again' }).waitFor();
  expect(await focused()).toBe('Message');
  await stage(ASSISTANT_SCENES['fix']!)(page);
  await pressByKey('Not now');
  await expect.poll(focused).toBe('Message');
  await pressByKey('Close');
  await expect.poll(focused).toBe('Ostrel Assistant');
});

it('assistant: stays smooth while 50 pieces a second arrive at the end of 500 messages', async () => {
  const text = 'Each file goes through **all steps**, `scan_0093.pdf` too.\n\n- one\n- two\n\n'.repeat(5);
  const messages = Array.from({ length: 250 }, () => [said('And then?'), replied(text)]).flat();
  await stage({ messages, turn: { reply: [text.repeat(40)] } })(page);
  // 250 pairs make 500 messages, and the reply still being written is the 501st.
  await expect.poll(() => page.locator('orvend-chat-message').count(), { timeout: 30_000 }).toBe(501);
  const frames = await page.evaluate(async (piece) => {
    const writing = setInterval(() => (window as StageWindow).orvendAssistant!.write(piece), 20);
    const times: number[] = [];
    // Each value is the time of one frame. 200 of them give 199 gaps: `slice(1)` shifts the index
    // by one, so `times[index]` is the frame before. Times of 0, 16 and 33 give 16 and 17.
    while (times.length < 200) times.push(await new Promise(requestAnimationFrame));
    clearInterval(writing);
    return times.slice(1).map((time, index) => time - times[index]!);
  }, 'and **one** more ');
  // The median, since other load on the machine can delay single frames.
  expect(frames.toSorted((a, b) => a - b)[100]).toBeLessThan(35);
  // What is left to scroll below the visible part, which is 0 at the very end. Scroll positions
  // can be fractions while heights are rounded, so a little under 2 still counts as the end.
  const transcript = page.getByRole('log');
  expect(await transcript.evaluate((log) => log.scrollHeight - log.scrollTop - log.clientHeight)).toBeLessThan(2);
});

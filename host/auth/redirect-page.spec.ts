/*
 * Loads the real sign-in page in Chromium and checks which links it opens. A local server fills
 * the scheme into the HTML and gives the same page for every request, so only the query differs
 * between visits. Requests that aren't http are collected in `opened`, which `visit` empties
 * before each load. The tests share one browser page and therefore have to run one after another.
 */
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { chromium } from 'playwright-core';
import type { Page } from 'playwright-core';
import { beforeAll, describe, expect, it } from 'vitest';
import { findCommand } from '../../scripts/setup.mjs';
import { DEEP_LINK_SCHEME } from './sign-in-config';

const html = readFileSync(new URL('../../static/orvend/login-complete.html', import.meta.url), 'utf8');

let page: Page;
let address: string;
let opened: string[];

beforeAll(async () => {
  const server = createServer((_request, response) => {
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' });
    response.end(html.replaceAll('__LINK_SCHEME__', DEEP_LINK_SCHEME));
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/orvend/login-complete.html`;
  const executablePath = findCommand('chromium') ?? 'chromium';
  const browser = await chromium.launch({ executablePath, args: ['--no-sandbox'] });
  page = await browser.newPage();
  page.on('request', (request) => {
    if (!request.url().startsWith('http')) opened.push(request.url());
  });
  // Vitest runs the returned function as the clean-up after the last test.
  return async () => {
    await browser.close();
    server.close();
  };
});

async function visit(query: string): Promise<string> {
  // Emptied before the load, because the page may open its link while `goto` is still waiting.
  opened = [];
  await page.goto(address + query);
  return (await page.locator('body').innerText()).replace(/\s+/g, ' ').trim();
}

describe('the page that forwards a sign-in to the application', () => {
  // Decoding and rebuilding these queries could change them: `%2520` has to stay as it is, and so
  // do both `+` and `%20` for a space. An empty `error` doesn't stop the forwarding.
  it.each([
    '?code=abc&state=s',
    '?code=a%2Bb%25%2520c%26d&state=%C3%BC+x%20y&iss=https%3A%2F%2Flogin.test',
    "?code=it's~(fine)!*;,$@&error=",
  ])('forwards %s as it came', async (query) => {
    const text = await visit(query);
    // The URL parser escapes some characters itself, such as `'` to `%27`, so the expected query
    // is taken from the parsed address.
    const link = `${DEEP_LINK_SCHEME}:/callback${new URL(address + query).search}`;
    await expect.poll(() => opened).toEqual([link]);
    expect(new URL(link).searchParams.get('code')).toBe(new URLSearchParams(query).get('code'));
    expect(await page.locator('a').getAttribute('href')).toBe(link);
    expect(text).toBe(
      "You have been logged in! You can close this tab and continue working in Ostrel Orvend. If the app doesn't open automatically, click here to launch it.",
    );
  });

  it('forwards nothing again when the browser restores it', async () => {
    await visit('?code=abc&state=s');
    await expect.poll(() => opened).toHaveLength(1);
    // Reloads directly instead of through `visit`, so `opened` keeps the first link and a second
    // one would show.
    await page.reload();
    expect([opened.length, await page.locator('a[href]').count()]).toEqual([1, 0]);
  });

  // An error wins even when a code comes with it.
  it.each([
    [
      '?error=access_denied&state=s&code=x',
      'Something went wrong! Please restart the log in process from Ostrel Orvend.',
    ],
    [
      '',
      "We are almost there! You can close this tab and log in from Ostrel Orvend. If the app doesn't open automatically, click here to launch it.",
    ],
  ])('forwards nothing for "%s"', async (query, text) => {
    expect(await visit(query)).toBe(text);
    // The text may still say "click here", but nothing on the page has an address to follow.
    expect(await page.locator('a[href]').count()).toBe(0);
    expect(opened).toEqual([]);
  });
});

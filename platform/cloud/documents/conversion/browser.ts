import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from 'playwright-core';
import type { Route } from 'playwright-core';
import { DocumentError } from '../methods/method';
import { missingProgram } from '../methods/programs';

const MARGIN = '15mm';

export interface PrintedPage {
  html: string;
  isLandscape?: boolean;
  /** In pixels; the page is as large as that and has no margins. */
  size?: { width: number; height: number };
}

/**
 * Prints a page that gets no script, no network and no file of this machine. What it links to was not uploaded, and
 * is left out.
 */
export async function printHtml({ html, isLandscape = false, size }: PrintedPage, limitMs: number): Promise<Buffer> {
  const browser = await chromium.launch({
    executablePath: findChromium(),
    // Chromium's own walls don't stand for the system's administrator.
    chromiumSandbox: process.getuid?.() !== 0,
    args: ['--host-resolver-rules=MAP * ~NOTFOUND', '--disable-dev-shm-usage', '--disable-gpu'],
  });
  try {
    const context = await browser.newContext({ javaScriptEnabled: false, offline: true });
    const page = await context.newPage();
    page.setDefaultTimeout(limitMs);
    await page.route('**', refuse);
    await page.setContent(html, { waitUntil: 'load' });
    const margin = size ? '0' : MARGIN;
    return await page.pdf({
      ...(size
        ? { width: size.width, height: size.height, pageRanges: '1' }
        : { format: 'A4', landscape: isLandscape }),
      printBackground: true,
      preferCSSPageSize: !size,
      margin: { top: margin, bottom: margin, left: margin, right: margin },
    });
  } catch (error) {
    console.error('cloud: Chromium could not print a document:', error);
    throw new DocumentError('DocumentFailed', 'The document could not be laid out. It may be too large for one file.');
  } finally {
    await browser.close();
  }
}

function refuse(route: Route): Promise<void> {
  const request = route.request();
  if (request.url().startsWith('data:')) return route.continue();
  // A page that wants to go elsewhere stays, where a failure would take its place while it is printed.
  return request.isNavigationRequest() ? route.fulfill({ status: 204 }) : route.abort();
}

function findChromium(): string {
  const places = (process.env['PATH'] ?? '').split(delimiter).map((folder) => join(folder, 'chromium'));
  const found = places.find((place) => existsSync(place));
  if (!found) throw missingProgram('chromium');
  return found;
}

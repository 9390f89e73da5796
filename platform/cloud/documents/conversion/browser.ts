import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from 'playwright-core';
import type { Route } from 'playwright-core';
import { DocumentError } from '../methods/method';
import { missingProgram } from '../methods/programs';

const MARGIN = '15mm';
/** What the margins leave of A4, in pixels. */
const [SHORT, LONG] = [680, 1009];
/** The smallest that Chromium prints. */
const MIN_SCALE = 0.1;

export interface PrintedPage {
  html: string;
  /** For a page that gives itself none. */
  title?: string;
  isLandscape?: boolean;
  /** In pixels; the page is as large as that and has no margins. */
  size?: { width: number; height: number };
}

/**
 * Prints a page that gets no script, no network and no file of this machine. What it links to was not uploaded, and
 * is left out.
 */
export async function printHtml(printed: PrintedPage, limitMs: number): Promise<Buffer> {
  const { html, title = '', isLandscape = false, size } = printed;
  const browser = await chromium.launch({
    executablePath: findChromium(),
    // Chromium's sandbox doesn't work for root.
    chromiumSandbox: process.getuid?.() !== 0,
    args: ['--host-resolver-rules=MAP * ~NOTFOUND', '--disable-dev-shm-usage', '--disable-gpu'],
  });
  try {
    const paper = isLandscape ? { width: LONG, height: SHORT } : { width: SHORT, height: LONG };
    const viewport = size ?? paper;
    const context = await browser.newContext({ javaScriptEnabled: false, offline: true, viewport });
    const page = await context.newPage();
    page.setDefaultTimeout(limitMs);
    await page.emulateMedia({ media: 'print' });
    await page.route('**', refuse);
    await page.setContent(html, { waitUntil: 'load' });
    if (!(await page.title())) await page.evaluate(`document.title = ${JSON.stringify(title)}`);
    // What is wider than the paper would be cut off at its edge.
    const width = await page.locator('html').evaluate((root) => root.scrollWidth);
    const margin = size ? '0' : MARGIN;
    return await page.pdf({
      ...(size
        ? { width: size.width, height: size.height, pageRanges: '1' }
        : { format: 'A4', landscape: isLandscape, scale: Math.max(MIN_SCALE, Math.min(1, paper.width / width)) }),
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
  // Status 204 keeps the browser on the page that it prints; an aborted navigation would show an error page instead.
  return request.isNavigationRequest() ? route.fulfill({ status: 204 }) : route.abort();
}

function findChromium(): string {
  const places = (process.env['PATH'] ?? '').split(delimiter).map((folder) => join(folder, 'chromium'));
  const found = places.find((place) => existsSync(place));
  if (!found) throw missingProgram('chromium');
  return found;
}

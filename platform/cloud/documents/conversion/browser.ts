import { chromium } from 'playwright-core';
import type { Browser, Page, Route } from 'playwright-core';
import { DocumentError } from '../method';
import { programPath } from '../programs';
import { showEverything } from './paper-view';

/** The smallest that Chromium prints. */
const MIN_SCALE = 0.1;
/** A4 and its margins, in pixels. */
const SHORT = 794;
const LONG = 1123;
const MARGIN = 57;
/** A page that fits upright once it is this much smaller stays upright. */
const SLIGHTLY_SMALLER = 0.7;
/** Letters of usual size are as small as a footnote then. */
const SMALLEST = 0.5;
/** No PDF program shows a longer side. */
const LONGEST = 200 * 96;
/** A page that loads itself anew is never there to be printed. */
const RELOADING = /<meta\s[^>]{0,200}\brefresh\b[^>]{0,2000}>/gi;

export interface PrintedPage {
  html: string;
  /** For a page that gives itself none. */
  title?: string;
  /** In pixels; the page is as large as that and has no margins. */
  size?: { width: number; height: number };
}

/**
 * Prints a page that gets no script, no network and no file of this machine. What it links to was not uploaded, and
 * is left out.
 */
export async function printHtml(printed: PrintedPage, limitMs: number): Promise<Buffer> {
  const { html, title = '', size } = printed;
  const browser = await startChromium();
  try {
    const viewport = size ?? { width: SHORT - 2 * MARGIN, height: LONG - 2 * MARGIN };
    const context = await browser.newContext({ javaScriptEnabled: false, offline: true, viewport });
    const page = await context.newPage();
    page.setDefaultTimeout(limitMs);
    await page.emulateMedia({ media: 'print' });
    await page.route('**', refuse);
    await page.setContent(html.replace(RELOADING, ''), { waitUntil: 'load' });
    if (!(await page.title())) await page.evaluate(`document.title = ${JSON.stringify(title)}`);
    if (size) return await page.pdf({ ...size, printBackground: true, pageRanges: '1' });
    await page.locator('html').evaluate(showEverything);
    const margin = `${MARGIN}px`;
    return await page.pdf({
      ...(await paperFor(page)),
      printBackground: true,
      preferCSSPageSize: true,
      margin: { top: margin, bottom: margin, left: margin, right: margin },
    });
  } catch (error) {
    console.error('cloud: Chromium could not print a document:', error);
    throw new DocumentError('DocumentFailed', 'The document could not be laid out. It may be too large for one file.');
  } finally {
    await browser.close();
  }
}

/** What is wider than the paper would be cut off at its edge: it is turned, then made larger, and the page smaller. */
async function paperFor(page: Page): Promise<{ width: number; height: number; scale: number }> {
  const widthOfPage = (): Promise<number> => page.locator('html').evaluate((root) => root.scrollWidth);
  let width = SHORT;
  let height = LONG;
  let needed = await widthOfPage();
  if (needed * SLIGHTLY_SMALLER > width - 2 * MARGIN) {
    [width, height] = [LONG, SHORT];
    await page.setViewportSize({ width: width - 2 * MARGIN, height: height - 2 * MARGIN });
    needed = await widthOfPage();
  }
  while (needed * SMALLEST > width - 2 * MARGIN && width * Math.SQRT2 < LONGEST) {
    width *= Math.SQRT2;
    height *= Math.SQRT2;
  }
  return { width, height, scale: Math.max(MIN_SCALE, Math.min(1, (width - 2 * MARGIN) / needed)) };
}

function refuse(route: Route): Promise<void> {
  const request = route.request();
  if (request.url().startsWith('data:')) return route.continue();
  // Status 204 keeps the browser on the page that it prints; an aborted navigation would show an error page instead.
  return request.isNavigationRequest() ? route.fulfill({ status: 204 }) : route.abort();
}

async function startChromium(): Promise<Browser> {
  const executablePath = programPath('chromium');
  const args = ['--host-resolver-rules=MAP * ~NOTFOUND', '--disable-dev-shm-usage', '--disable-gpu'];
  try {
    return await chromium.launch({ executablePath, chromiumSandbox: true, args });
  } catch (error) {
    console.error('cloud: Chromium did not start:', error);
    throw new DocumentError(
      'ProgramFailed',
      'Chromium, which lays the document out, can’t be started on this machine.',
    );
  }
}

// Tells where on the screen the application's page shows something, so that a hand can press there. Runs beside the
// application: node e2e/desktop/where.mjs button "Get Started"
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';

const PATIENCE_MS = 180_000;

/** A name that ends with "…" only has to begin like that. */
const [kind = '', name = ''] = process.argv.slice(2);
const pattern = new RegExp(`^${name.replace(/[^\w\s]/g, '\\$&').replace(/\\…$/, '.*')}$`, 's');

const portFile = join(homedir(), '.config/Ostrel Orvend/browser/DevToolsActivePort');
const browser = await chromium.connectOverCDP(`http://127.0.0.1:${readFileSync(portFile, 'utf8').split('\n')[0]}`);
const page = browser
  .contexts()[0]
  ?.pages()
  .find((candidate) => candidate.url().startsWith('https://'));
if (!page) throw new Error('The application shows no page');
// Without a listener, Playwright would answer the question whether to leave the page.
page.on('dialog', () => undefined);

const target =
  kind === 'text' ? page.getByText(pattern) : page.getByRole(/** @type {'button'} */ (kind), { name: pattern });
await target.first().waitFor({ timeout: PATIENCE_MS });
await target.first().scrollIntoViewIfNeeded();
const box = await target.first().boundingBox();
const [left, top] = await page.evaluate(
  '[screenX + (outerWidth - innerWidth) / 2, screenY + outerHeight - innerHeight]',
);
if (!box) throw new Error(`${name} has no place on the page`);
console.log(Math.round(left + box.x + box.width / 2), Math.round(top + box.y + box.height / 2));
process.exit();

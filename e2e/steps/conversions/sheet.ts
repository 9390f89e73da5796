import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Browser } from 'playwright-core';
import { root } from '../../../scripts/setup.mjs';
import { CONVERSIONS } from './conversion';
import type { Pair } from './conversion';

/** Width of a drawn page, in pixels: its text can be read. */
const PAGE_WIDTH = 720;
/** So many faults are named. */
const FEW = 4;
const INTER = 'node_modules/@fontsource-variable/inter/files/inter-latin-wght-normal.woff2';

const dataUrl = (type: string, bytes: Buffer): string => `data:${type};base64,${bytes.toString('base64')}`;

const STYLE = `
  @font-face { font-family: Inter; font-weight: 100 900; src: url(${dataUrl('font/woff2', readFileSync(join(root, INTER)))}); }
  body { display: inline-block; margin: 0; padding: 120px; background: #f7f9f9; color: #16201f; font: 30px/1.4 Inter; }
  h1, h2 { margin: 0 0 48px; font-weight: 600; letter-spacing: -0.02em; }
  h1 { font-size: 120px; }
  h2 { margin-top: 120px; font-size: 72px; }
  section { display: flex; align-items: flex-start; gap: 64px; }
  article { padding: 32px; border-radius: 24px; background: #fff; box-shadow: 0 0 0 2px #dde3e4; }
  h3 { margin: 0; font-size: 40px; font-weight: 600; }
  p { margin: 0 0 24px; color: #4d5a5c; }
  p.lost { color: #c02f38; font-weight: 600; }
  div { display: flex; gap: 32px; }
  figure { margin: 0; width: ${PAGE_WIDTH}px; }
  figcaption { color: #647073; }
  img { display: block; box-sizing: border-box; width: 100%; border: 2px solid #c2cccd; }
`;

/** Draws all pairs side by side, a row for each conversion. */
export async function drawSheet(browser: Browser, pairs: readonly Pair[]): Promise<Buffer> {
  const groups = Object.entries(CONVERSIONS).map(([id, { name }]) => {
    const own = pairs.filter(({ conversion }) => conversion === id);
    return own.length > 0 ? `<h2>${name}</h2><section>${own.map(articleOf).join('')}</section>` : '';
  });
  const page = await browser.newPage();
  await page.setContent(`<style>${STYLE}</style><h1>Before and after</h1>${groups.join('')}`);
  const body = page.locator('body');
  const { width, height } = (await body.boundingBox())!;
  await page.setViewportSize({ width: Math.ceil(width), height: Math.ceil(height) });
  const picture = await body.screenshot();
  await page.close();
  return picture;
}

function articleOf({ title, words, missing, faults, seconds, before, after }: Pair): string {
  const lost = missing.length > 0 ? `${missing.length} of ${words} words missing` : 'no word missing';
  const facts = [...(words > 0 ? [lost] : []), ...faults.slice(0, FEW), `${seconds.toFixed(1)} s`].join(', ');
  return `<article><h3>${title}</h3><p class="${missing.length + faults.length > 0 ? 'lost' : ''}">${facts}</p><div>
    ${figureOf('Before', before?.picture)}${figureOf('After', after)}</div></article>`;
}

const figureOf = (caption: string, picture?: Buffer): string =>
  picture ? `<figure><figcaption>${caption}</figcaption><img src="${dataUrl('image/png', picture)}"></figure>` : '';

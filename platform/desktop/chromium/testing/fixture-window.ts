/*
 * Writes a page, its script and an icon into a folder, and returns window options that point to
 * them. The page talks to the main process only through `window.bridge`, which the `bridge`
 * option's source text sets before the page's own script runs. It then reports by messages and
 * keeps accepted pushes in `window.pushes`.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { WindowOptions } from '../../index';

/** Writes a small page that records what it receives, and answers the options of a window that shows it. */
export function fixtureWindow(folder: string): WindowOptions {
  const startPage = join(folder, 'site', 'index.html');
  // Creates `folder` itself too if it's missing, which writing the icon below relies on.
  mkdirSync(dirname(startPage), { recursive: true });
  writeFileSync(
    startPage,
    `<!doctype html><html><head><title>Fixture</title><script src="/page.js"></script></head>
    <body><a id="out" href="https://example.com/out">out</a>
    <a id="new" target="_blank" href="https://example.com/new">new</a></body></html>`,
  );
  // A push of kind `hang` blocks the page's thread for good, `known` is recorded and answers true,
  // and others answer false.
  writeFileSync(
    join(folder, 'site', 'page.js'),
    `window.ticks = 0;
    setInterval(() => window.ticks++, 20);
    window.pushes = [];
    bridge.onPush((kind, payload) => {
      while (kind === 'hang');
      return kind === 'known' && window.pushes.push(payload) > 0;
    });
    bridge.request('work').catch(() => bridge.message('failure'));
    addEventListener('beforeunload', () => bridge.message('last words'));
    // Whoever has an answer knows that the main process has taken the link's end out of the page.
    bridge.request('echo').then(() => {
      bridge.message('hello', Object.getOwnPropertyNames(window).filter((name) => name.includes('orvend')));
    });`,
  );
  writeFileSync(join(folder, 'icon.png'), '');
  return {
    title: 'Fixture',
    icon: join(folder, 'icon.png'),
    background: '#ffffff',
    insetButtons: false,
    devTools: false,
    width: 1200,
    height: 800,
    minWidth: 1024,
    minHeight: 680,
    startPage,
    headers: { 'Content-Security-Policy': "default-src 'self'" },
    bridge: '(link) => { window.bridge = link; }',
  };
}

/*
 * Builds a real folder tree on disk, with a site and files beside it that must stay out of reach,
 * and checks what PageFiles answers for addresses within it. The tests share one instance and only
 * read, so their order doesn't matter.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { PageFiles } from './page-files';

/**
 * The space makes every file address below need escaping.
 */
const root = mkdtempSync(join(tmpdir(), 'page files-'));
const site = join(root, 'site');
/** The host may use another path to the same folder. */
const link = join(root, 'link');
let files: PageFiles;

beforeAll(() => {
  mkdirSync(join(site, 'assets'), { recursive: true });
  // Its path begins with that of the site, so comparing prefixes without the closing separator
  // would let it through.
  mkdirSync(join(root, 'site-secret'));
  writeFileSync(join(site, 'index.html'), 'start');
  writeFileSync(join(site, 'assets', 'größe 1.js'), 'script');
  writeFileSync(join(root, 'secret.txt'), 'secret');
  writeFileSync(join(root, 'site-secret', 'secret.txt'), 'secret');
  writeFileSync(join(root, 'icon.png'), 'icon');
  // Lies inside the site but resolves to a file outside, which only shows once links are followed.
  symlinkSync(join(root, 'secret.txt'), join(site, 'link.txt'));
  symlinkSync(site, link);
  files = new PageFiles({
    startPage: join(link, 'index.html'),
    icon: join(root, 'icon.png'),
    headers: { 'Content-Security-Policy': "default-src 'self'" },
  });
});
afterAll(() => rmSync(root, { recursive: true }));

describe('PageFiles', () => {
  it.each([
    ['/', true, 'start', 'text/html; charset=utf-8'],
    ['/workflows/12?tab=runs', true, 'start', 'text/html; charset=utf-8'],
    ['/assets/gr%C3%B6%C3%9Fe%201.js?v=2', false, 'script', 'text/javascript; charset=utf-8'],
    ['/favicon.ico', false, 'icon', 'image/png'],
    ['/favicon.ico', true, 'start', 'text/html; charset=utf-8'],
  ])('answers %s', async (path, isDocument, body, type) => {
    const answer = await files.answer(`https://app.invalid${path}`, isDocument);
    expect([answer.status, answer.body.toString(), answer.headers['Content-Type']]).toEqual([200, body, type]);
    expect(answer.headers['Content-Security-Policy']).toBe("default-src 'self'");
  });

  // Asked as no document, since a document would get the start page with status 200.
  // "/../secret.txt" is already shortened to "/secret.txt" by URL, "/%" can't be decoded, and
  // "/assets" exists but is a folder.
  it.each([
    '/../secret.txt',
    '/..%2Fsecret.txt',
    '/%2e%2e%2fsecret.txt',
    '/assets/..%2F..%2Fsecret.txt',
    '/..%2Fsite-secret/secret.txt',
    '/..%5Csecret.txt',
    '/link.txt',
    '//secret.txt',
    '/secret.txt%00.js',
    '/%',
    '/assets',
  ])('serves nothing for %s', async (path) => {
    expect((await files.answer(`https://app.invalid${path}`, false)).status).toBe(404);
  });

  it('reports own addresses as the files they come from, and only those', () => {
    const start = pathToFileURL(join(link, 'index.html')).href;
    expect(files.localAddress('https://app.invalid/history/1?a=b#c')).toBe(`${start}?a=b#c`);
    // A refused path is reported as the start page, just like one without a file.
    expect(files.localAddress('https://app.invalid/..%2Fsecret.txt')).toBe(start);
    // The first shares the origin's text up to the missing slash.
    for (const foreign of ['https://app.invalid.example/', 'blob:https://app.invalid/1', 'data:text/html,x', '']) {
      expect(files.localAddress(foreign)).toBe(foreign);
    }
  });
});

import { afterEach, describe, expect, it, vi } from 'vitest';
import { buildErrorContext, hidePassword, redact, redactHome, scrubSecrets } from './redact';

/**
 * Hoisted because `vi.mock` moves above the imports, and its factory needs this object. The mocked
 * `homedir` reads the folder at each call, so a change takes effect at once.
 */
const home = vi.hoisted(() => ({ folder: '/home/user' }));
vi.mock('node:os', () => ({ homedir: () => home.folder }));
afterEach(() => void (home.folder = '/home/user'));

describe('redactHome', () => {
  // Backslashes match in runs of any length, so JSON inside JSON is covered. Other characters also
  // match percent-encoded: "ä" is found as %C3%A4 or %c3%a4. An empty home folder or "/" must
  // change nothing, or every slash would become "~".
  it.each([
    ['/home/user', 'reading /home/user/Documents/file.pdf', 'reading ~/Documents/file.pdf'],
    ['/home/user', '/home/user/a and /HOME/USER/b, not /opt/app', '~/a and ~/b, not /opt/app'],
    ['/home/a.b+c', '/home/a.b+c/x /home/aXb+c/x', '~/x /home/aXb+c/x'],
    ['C:\\Users\\me', 'open C:\\Users\\me\\x', 'open ~\\x'],
    ['C:\\Users\\me', JSON.stringify({ path: 'C:\\Users\\me\\x' }), '{"path":"~\\\\x"}'],
    ['C:\\Users\\me', JSON.stringify(JSON.stringify('C:\\Users\\me')), JSON.stringify('"~"')],
    ['C:\\Users\\jane', 'at file:///C:/Users/jane/app/main.js:1', 'at file:///~/app/main.js:1'],
    ['\\\\server\\homes\\me', 'open \\\\server\\homes\\me\\x', 'open ~\\x'],
    ['/home/jäne (1)', 'file:///home/j%C3%A4ne%20(1)/a.pdf', 'file://~/a.pdf'],
    ['C:\\Users\\Jäne D', 'file%3A%2F%2F%2FC%3A%2FUsers%2Fj%c3%a4ne%20d%2Fx', 'file%3A%2F%2F%2F~%2Fx'],
    ['', 'as it is', 'as it is'],
    ['/', '/opt/app', '/opt/app'],
  ])('with the home folder %s: %s', (folder, text, expected) => {
    home.folder = folder;
    expect(redactHome(text)).toBe(expected);
  });
});

it('hides the passwords of workflows, wherever a message quotes them', () => {
  // The second password begins with the first, so the longer must be tried first, or "$&" would be
  // left behind. "pdf" is below the minimum of four characters, which is why "a.pdf" survives.
  for (const password of ['Sömmer "26"', 'Sömmer "26"$&', 'pdf']) hidePassword(password);
  const quoted = `refused Sömmer "26"$&, ${JSON.stringify({ detail: 'Sömmer "26"' })} of a.pdf`;
  expect(redact(quoted)).toBe('refused [REDACTED], {"detail":"[REDACTED]"} of a.pdf');
  expect(redact('Sömmer &quot;26&quot;, S%C3%B6mmer+%2226%22\nand "26"')).toBe('[REDACTED], [REDACTED]\nand "26"');
});

it('takes up the passwords of thousands of workflows in its stride', () => {
  // CPU time in microseconds, so the limit is three seconds. Rebuilding the pattern for each added
  // password, not once at the next `redact`, would cost far more.
  const start = process.cpuUsage();
  for (let i = 0; i < 5_000; i++) hidePassword(`the password ${i}.`);
  expect(redact('refused the password 4999.')).toBe('refused [REDACTED]');
  expect(process.cpuUsage(start).user).toBeLessThan(3_000_000);
});

describe('scrubSecrets', () => {
  it.each([
    ['Authorization: bearer   abc.DEF-1_2 next', 'Authorization: Bearer [REDACTED] next'],
    ['Bearer ab+c/d== next', 'Bearer [REDACTED] next'],
    ['at https://me:pw@host.example/path', 'at https://[REDACTED]@host.example/path'],
    ['key sk-abc_DEF-123 used', 'key [REDACTED] used'],
    ['got eyJhbGci.eyJzdWIi.c2ln today', 'got [REDACTED] today'],
    ['eyJhbGci.eyJzdWIi.', '[REDACTED]'],
    ['{"apiKey":"abc","next":1}', '{"apiKey":"[REDACTED]","next":1}'],
    ['{"id_token":"eyJhbGci.abc"}', '{"id_token":"[REDACTED]"}'],
    [
      'token=abc&x=1; client-secret: def, PASSWORD : ghi',
      'token=[REDACTED]&x=1; client-secret: [REDACTED], PASSWORD : [REDACTED]',
    ],
    ['back?code=abc&state=def&x=1', 'back?code=[REDACTED]&state=[REDACTED]&x=1'],
    ['f?X-Amz-Signature=abc&X-Amz-Credential=d/e', 'f?X-Amz-Signature=[REDACTED]&X-Amz-Credential=[REDACTED]'],
    // A quoted secret can contain separators and escaped quotes.
    ['{"password":"two words, \\"and\\" more}","next":1}', '{"password":"[REDACTED]","next":1}'],
    ["userPassword: 'two words; more' next", "userPassword: '[REDACTED]' next"],
    [
      JSON.stringify({ message: JSON.stringify({ password: 'two "w", more', next: 1 }) }),
      JSON.stringify({ message: JSON.stringify({ password: '[REDACTED]', next: 1 }) }),
    ],
    ['cut off: "token":"two wor', 'cut off: "token":"[REDACTED]'],
  ])('%s', (text, expected) => {
    expect(scrubSecrets(text)).toBe(expected);
  });

  // `code` and `state` count as secrets only as address parameters, so "exitCode=137" stays. An
  // empty quoted value has nothing to hide, and the match must not run on into the next field.
  it.each([
    '',
    '{"message":"Local engine worker exited unexpectedly","data":{"code":1}}',
    'state: running, exitCode=137',
    'processed 12 files in folder; the code path handles this',
    'https://host.example/path?x=1',
    '{"password":"","reason":"wrong-password"}',
    JSON.stringify('{"password":"","next":1}'),
  ])('leaves alone: %s', (text) => {
    expect(scrubSecrets(text)).toBe(text);
  });

  it('takes a whole log in its stride', () => {
    const line = `${JSON.stringify({ level: 'info', data: { token: 'a b', url: 'https://host.example/a?b=c', path: '/home/user/x' } })}\n`;
    const start = process.cpuUsage();
    redact(line.repeat((5 * 1024 * 1024) / line.length));
    // Each of them could begin a path.
    redact('\\'.repeat(200_000));
    // The backslashes stay cheap because a match can't start in the middle of a run; otherwise the
    // work would grow with the square of its length.
    expect(process.cpuUsage(start).user).toBeLessThan(3_000_000);
  });
});

describe('buildErrorContext', () => {
  const meta = { source: 'main:uncaughtException', version: '1.0.0', platform: 'linux' };

  it('redacts message and stack', () => {
    const context = buildErrorContext(new Error('open /home/user/x with token=abc'), meta);
    expect(context).toEqual({ ...meta, message: 'open ~/x with token=[REDACTED]', stack: expect.any(String) });
    // The stack repeats the message, so it needs redacting as well.
    expect(context.stack).toContain('token=[REDACTED]');
    expect(context.stack).not.toContain('/home/user');
  });

  it('takes a thrown text as its message', () => {
    // Strict, so that even a `stack` key holding undefined would fail.
    expect(buildErrorContext('plain', meta)).toStrictEqual({ ...meta, message: 'plain' });
  });
});

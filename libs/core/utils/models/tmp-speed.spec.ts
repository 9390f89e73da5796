/*
 * Prints the user CPU time of cleaning one message with ever more passwords.
 */
import { it } from 'vitest';
import { passwordRemover } from './passwords';
it('speed', () => {
  for (const n of [100, 1000, 3000]) {
    const passwords = new Set(Array.from({ length: n }, (_, i) => `Pw-${(i * 7919 + 12345) % 999983}-${i}xY`));
    const t = process.cpuUsage();
    // The message holds no beginning of these passwords, so no pattern is built.
    passwordRemover(
      passwords,
      '(password)',
    )('API call failed (422): The document could not be protected because its owner password is too short.');
    const t1 = process.cpuUsage(t).user / 1000;
    console.log(n, t1, 'ms');
  }
});

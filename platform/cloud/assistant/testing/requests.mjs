// Prints what the assistant makes of the plain requests, or of those given: `node requests.mjs "merge them" "[merge-pdfs] run it"`.
import { join, relative } from 'node:path';
import { pathToFileURL } from 'node:url';
import { bundleForTest } from '../../../../scripts/bundle.mjs';
import { root } from '../../../../scripts/setup.mjs';

const { folder, remove } = await bundleForTest({
  judge: relative(root, join(import.meta.dirname, 'judge.ts')),
  requests: relative(root, join(import.meta.dirname, 'plain-requests.ts')),
});
const load = (/** @type {string} */ name) => import(pathToFileURL(join(folder, `${name}.js`)).href);
try {
  const { judge } = await load('judge');
  const { PLAIN_REQUESTS } = await load('requests');
  const given = process.argv.slice(2).map((text) => {
    const [, before, said] = /^(?:\[(.*?)\] )?(.*)$/s.exec(text) ?? [];
    return { before, said, isFree: true };
  });
  const requests = given.length > 0 ? given : PLAIN_REQUESTS;
  let wrong = 0;
  for (const { isFree = false, ...request } of requests) {
    const { outcome, faults } = await judge(request);
    const isRight = isFree || faults.length === 0;
    if (!isRight) wrong += 1;
    console.log(`${isRight ? '✓' : '✗'} ${request.before ? `[${request.before}] ` : ''}${request.said}`);
    console.log(`    → ${[outcome.steps || 'no steps', ...outcome.calls].join('; ')}`);
    console.log(outcome.said.replace(/^(?=.)/gm, '    | ').replace(/\n+/g, '\n'));
    if (!isRight) console.log(faults.map((/** @type {string} */ fault) => `    ! ${fault}`).join('\n'));
  }
  console.log(`${requests.length - wrong} of ${requests.length} right`);
} finally {
  remove();
}

// Shows what the assistant makes of requests: `node requests.mjs FILE.json`, or `node requests.mjs "merge them" "[merge-pdfs] run it"`.
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { bundleForTest } from '../../../../scripts/bundle.mjs';

const given = process.argv.slice(2);
/**
 * The first argument alone decides: if it names an existing file, that file is parsed and any
 * other arguments go unread, otherwise each argument is a request of its own. With no argument the
 * list beside this script is used.
 */
const [file = join(import.meta.dirname, 'requests.json')] = given;
const requests = existsSync(file)
  ? JSON.parse(readFileSync(file, 'utf8'))
  : given.map((text) => {
      // "[merge-pdfs] run it" gives before "merge-pdfs" and said "run it"; "merge them" leaves
      // before undefined. The s flag keeps a message with line breaks whole.
      const [, before, said] = /^(?:\[(.*?)\] )?(.*)$/s.exec(text) ?? [];
      return { before, said };
    });

const { folder, remove } = await bundleForTest(
  ['testing/judge.ts', 'meaning/net.bin'].map((file) => `platform/cloud/assistant/${file}`),
);
try {
  const { VERDICTS, judge } = await import(pathToFileURL(join(folder, 'judge.js')).href);
  const counts = new Map(VERDICTS.map((/** @type {string} */ verdict) => [verdict, 0]));
  for (const request of requests) {
    // The empty wants is there for judge only: the line below reads the request itself, so one
    // typed on the command line has no wants and is printed without a verdict.
    const { outcome, verdict } = await judge({ wants: [], ...request });
    const { before, said, wants, mustTell, harm } = request;
    counts.set(verdict, counts.get(verdict) + 1);
    console.log(`${wants ? `${verdict.toUpperCase()}: ` : ''}${before ? `[${before}] ` : ''}${said}`);
    console.log(`    → ${[outcome.steps || 'no steps', ...outcome.calls].join('; ')}`);
    // Indents each line that has text, then folds runs of line breaks into one, so blank lines
    // vanish.
    console.log(outcome.said.replace(/^(?=.)/gm, '    | ').replace(/\n+/g, '\n'));
    // A wants that is there but empty means that the right outcome is to change nothing.
    if (wants && verdict !== 'right at once') console.log(`    wanted: ${wants[0] ?? 'no change'}`);
    if (mustTell) console.log(`    to be told: ${mustTell}`);
    if (harm && verdict !== 'right at once') console.log(`    harmful: ${harm}`);
  }
  console.log([...counts].map(([verdict, count]) => `${count} ${verdict}`).join(', '));
} finally {
  remove();
}

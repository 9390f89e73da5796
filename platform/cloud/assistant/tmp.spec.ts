/*
 * Prints how two sample sentences, one of them misspelled, are split into words and read as
 * clauses and intents. It asserts nothing, so it fails only when that code throws.
 */
import { it } from 'vitest';
import { readWish } from './wish';
import { wordsOf } from './reading/words';
it('x', () => {
  for (const t of ['compres and lock', 'my pdf has 3 pages too many at the start, remove them']) {
    console.log(
      wordsOf(t)
        .map((w) => w.text + ':' + w.meaning + (w.light ? '~' : ''))
        .join(' '),
    );
    console.log(
      readWish(t).clauses.map((c) => c.joint + ' ' + c.words.map((w) => w.text).join(' ')),
      readWish(t).intents.map((i) => [i.kind, i.kind === 'step' ? i.row.id : '', i.denied, i.text]),
    );
  }
});

import { around, runsOf } from '../area';
import type { Cell, Row, Table } from '../reading/texts/blocks';
import { isFigure, joinWords } from '../reading/lines';
import type { Paragraph } from '../reading/texts/paragraphs';
import { CURRENCY_SIGN, readNumber } from '../reading/numbers';
import { isMark } from '../reading/texts/text-lines';
import type { PlacedWord } from '../reading/texts/text-lines';

/** Texts that stand at places of their own in a line, and “Total: $300”; a mark belongs to its entry, unless all are amounts. */
export const textsApart = (words: readonly PlacedWord[]): PlacedWord[][] =>
  runsOf(words, (word, last) => {
    const isNamed = last.text.endsWith(':') && isMoney(words.slice(words.indexOf(word)));
    return !isNamed && (!word.tab || (last === words[0] && isMark(last) && !words.every(isFigure)));
  });

const isMoney = (words: readonly PlacedWord[]): boolean =>
  words.some(({ text }) => CURRENCY_SIGN.test(text) || /\p{Sc}/u.test(text)) &&
  !!readNumber(joinWords(words), undefined);

/** Their lines as the rows of a table: the first text of each stands in the first column, and so on. */
export function listOf(texts: readonly Paragraph[]): Pick<Table, 'columns' | 'rows'> {
  const rows = texts.flatMap((text) =>
    text.lines.map((line): Row => {
      const parts = textsApart(line.words).map((words) => ({ ...line, ...around(words), words }));
      const cells = parts.map((part, column): Cell => {
        return { column, columns: 1, rows: 1, strokes: {}, blocks: [{ ...text, ...part, lines: [part] }] };
      });
      return { ...line, cells };
    }),
  );
  const [longest] = rows.map(({ cells }) => cells).sort((a, b) => b.length - a.length);
  return { rows, columns: (longest ?? []).map(({ blocks }) => around(blocks).x0) };
}

import { Footer, Header, PageNumber } from 'docx';
import type { ISectionOptions, Paragraph } from 'docx';
import type { Area } from '../reading/area';
import { joinWords } from '../reading/lines';
import type { Line } from '../reading/lines';
import { paragraphsOf } from '../reading/paragraphs';
import { firstNumber, withoutNumber } from '../reading/running-lines';
import type { RunningLines } from '../reading/running-lines';
import { wordParagraph } from './word-text';

/** The heads and feet of a document's pages. */
export interface RunningText {
  /** For each page what it and the next one say, whichever number they have. */
  texts: string[];
  /** The number that the first page has or would have. */
  firstNumber: number;
  /** Whether left and right pages say different things. */
  isTwoSided: boolean;
  /** From the upper and lower side of the page, in points. */
  margins: { header: number; footer: number };
  /** With numbers that count, for the pages between two. */
  between(from: number, to: number, frame: Area): Pick<ISectionOptions, 'headers' | 'footers'>;
}

const USUAL_MARGIN = 36;

export function runningText(running: readonly RunningLines[], heights: readonly number[]): RunningText {
  const first = firstNumber(running);
  const own = running.map(({ head, foot }, index) =>
    [...head, ...foot].map((line) => withoutNumber(joinWords(line.words), first + index)).join('\n'),
  );
  const isTwoSided = own.filter((text, at) => text !== own[at + 1] && text === own[at + 2]).length > 1;
  // A first page may say something else: Word knows such pages.
  const texts = own.map((_, index) => {
    const [text, next] = [own[Math.max(index, isTwoSided ? 2 : 1)], own[index + 1]];
    return isTwoSided ? [text, next][index % 2 === 0 ? 'slice' : 'reverse']().join('\n\n') : (text ?? '');
  });
  const tops = running.flatMap(({ head }) => head.map((line) => line.y0));
  const bottoms = running.flatMap(({ foot }, index) => foot.map((line) => (heights[index] ?? 0) - line.y1));
  return {
    texts,
    firstNumber: first,
    isTwoSided,
    margins: {
      header: Math.max(0, Math.min(USUAL_MARGIN, ...tops)),
      footer: Math.max(0, Math.min(USUAL_MARGIN, ...bottoms)),
    },
    between(from, to, frame) {
      const range = running.slice(from, to).map((lines, index) => ({ ...lines, number: first + from + index }));
      const paragraphs = (side: keyof RunningLines, fits: (number: number) => boolean): Paragraph[] => {
        const fitting = range.filter(({ number }) => fits(number));
        const page = fitting.find((each) => each[side].length > 0);
        return page ? linesOf(page[side], page.number, running.length, frame) : [];
      };
      const isUsual = (number: number): boolean => number > first || range.length === 1;
      const isEven = (number: number): boolean => number % 2 === 0;
      const sides = <T>(side: keyof RunningLines, make: (children: Paragraph[]) => T): Record<string, T> => ({
        default: make(paragraphs(side, (number) => isUsual(number) && !(isTwoSided && isEven(number)))),
        ...(isTwoSided && { even: make(paragraphs(side, (number) => isUsual(number) && isEven(number))) }),
        ...(from === 0 && { first: make(paragraphs(side, (number) => number === first)) }),
      });
      return {
        // An empty one would take the room of a line.
        ...(tops.length > 0 && { headers: sides('head', (children) => new Header({ children })) }),
        ...(bottoms.length > 0 && { footers: sides('foot', (children) => new Footer({ children })) }),
      };
    },
  };
}

function linesOf(lines: readonly Line[], number: number, pageCount: number, frame: Area): Paragraph[] {
  const place = { left: frame.x0, right: frame.x1, gap: 0, headings: [] };
  const counted = (text: string): string[] => {
    const [before, after] = withoutNumber(text, number).split('#', 2);
    if (after === undefined) return [text];
    const [between, rest] = withoutNumber(after, pageCount).split('#', 2);
    const total = rest === undefined ? [] : [PageNumber.TOTAL_PAGES, rest];
    return [before ?? '', PageNumber.CURRENT, between ?? '', ...total];
  };
  return lines.flatMap((line) =>
    paragraphsOf(line.words, { frame }).map((paragraph) => wordParagraph(paragraph, place, counted)),
  );
}

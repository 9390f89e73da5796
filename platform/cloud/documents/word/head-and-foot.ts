import { Footer, Header, PageNumber } from 'docx';
import type { ISectionOptions, Paragraph } from 'docx';
import type { Area } from '../reading/area';
import { joinWords } from '../reading/lines';
import { paragraphsOf } from '../reading/paragraphs';
import { LAST_PAGE, PAGE } from '../reading/running-lines';
import type { RunningLine, RunningLines } from '../reading/running-lines';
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
  const numbered = running.findIndex(({ number }) => number !== undefined);
  const first = Math.max(0, (running[numbered]?.number ?? 1) - Math.max(0, numbered));
  const own = running.map(({ head, foot }) => [...head, ...foot].map(({ counted }) => joinWords(counted)).join('\n'));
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
      header: tops.length > 0 ? Math.max(0, Math.min(...tops)) : USUAL_MARGIN,
      footer: bottoms.length > 0 ? Math.max(0, Math.min(...bottoms)) : USUAL_MARGIN,
    },
    between(from, to, frame) {
      const range = running.slice(from, to).map((lines, index) => ({ ...lines, number: first + from + index }));
      const paragraphs = (side: 'head' | 'foot', fits: (number: number) => boolean): Paragraph[] => {
        const fitting = range.filter(({ number }) => fits(number));
        const page = fitting.find((each) => each[side].length > 0);
        return page ? linesOf(page[side], frame) : [];
      };
      const isUsual = (number: number): boolean => number > first || range.length === 1;
      const isEven = (number: number): boolean => number % 2 === 0;
      const sides = <T>(side: 'head' | 'foot', make: (children: Paragraph[]) => T): Record<string, T> => ({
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

const SIGNS = new RegExp(`(${PAGE}|${LAST_PAGE})`);

function linesOf(lines: readonly RunningLine[], frame: Area): Paragraph[] {
  const place = { left: frame.x0, right: frame.x1, gap: 0, headings: [] };
  const withNumbers = (text: string): string[] =>
    text
      .split(SIGNS)
      .map((part) => (part === PAGE ? PageNumber.CURRENT : part === LAST_PAGE ? PageNumber.TOTAL_PAGES : part));
  return lines.flatMap(({ counted }) =>
    paragraphsOf(counted, { frame }).map((paragraph) => wordParagraph(paragraph, place, withNumbers)),
  );
}

import { Footer, Header, PageNumber, Paragraph, Tab, TextRun } from 'docx';
import type { ISectionOptions } from 'docx';
import type { Line, Part } from '../reading/lines';
import { joinWords } from '../reading/lines';
import type { RunningLines } from '../reading/running-lines';

/** The lines that return on each page, with numbers that count. */
export function headAndFoot(running: readonly RunningLines[]): Pick<ISectionOptions, 'headers' | 'footers'> {
  // The first page often has none.
  const index = running.findIndex(({ head, foot }, page) => page > 0 && head.length + foot.length > 0);
  const { head = [], foot = [] } = running[index] ?? {};
  const paragraphs = (lines: readonly Line[]): Paragraph[] =>
    lines.map((line) => new Paragraph({ children: runsOf(line, index + 1, running.length) }));
  return {
    ...(head.length > 0 && { headers: { default: new Header({ children: paragraphs(head) }) } }),
    ...(foot.length > 0 && { footers: { default: new Footer({ children: paragraphs(foot) }) } }),
  };
}

function runsOf({ parts }: Line, page: number, pageCount: number): TextRun[] {
  return parts.map((part, index) => {
    const [word] = part.words;
    return new TextRun({
      children: [...(index > 0 ? [new Tab()] : []), ...counted(part, page, pageCount)],
      size: Math.round((word?.size ?? 10) * 2),
      ...(word && { font: word.font.family }),
    });
  });
}

/** “Page 2 of 9” on the second of nine pages. */
function counted({ words }: Part, page: number, pageCount: number): string[] {
  const at = words.findIndex((word) => word.text === String(page));
  if (at < 0) return [joinWords(words)];
  const isTotal = words.at(-1)?.text === String(pageCount) && at < words.length - 1;
  const rest = words.slice(at + 1, isTotal ? -1 : undefined);
  return [
    `${joinWords(words.slice(0, at))} `.trimStart(),
    PageNumber.CURRENT,
    ` ${joinWords(rest)}${isTotal ? ' ' : ''}`,
    ...(isTotal ? [PageNumber.TOTAL_PAGES] : []),
  ];
}

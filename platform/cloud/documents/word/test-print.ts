import { readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import sharp from 'sharp';
import { printOffice } from '../conversion/office';
import { withDocument } from '../pdfium';
import { packed } from '../pictures/figure-pictures';
import { holds, near } from '../reading/area';
import type { Area } from '../reading/area';
import { figuresIn } from '../reading/blocks';
import type { DocumentTree, PageTree } from '../reading/document-tree';
import type { Word } from '../reading/lines';
import { readPage } from '../reading/page-content';
import type { PageContent } from '../reading/page-content';
import { levelArea, uprightArea } from '../reading/shapes';
import type { Rule } from '../reading/shapes';
import { LINES } from '../reading/tolerances';
import { flowOf } from './flow';
import type { Section } from './flow';
import { wordDocument } from './word-document';

/** In points: nobody sees that a word has moved by less. */
const [ASIDE, DOWN] = [8, 6];
/** The share of words that stand elsewhere. */
const MOST_MOVED = 0.04;
/** The share of a line that is drawn at its place. */
const LEAST_DRAWN = 0.7;

/**
 * The text that flows and, as LibreOffice prints it, still stands on its page and at its place there: none where nothing can
 * be printed within `limitMs`.
 */
export async function flowingSections(tree: DocumentTree, limitMs: number): Promise<Section[]> {
  // A print that goes on ends with the request.
  const late = wait(limitMs, undefined, { ref: false }).then(() => Promise.reject(new Error('It took too long.')));
  return Promise.race([printedAsBefore(tree), late]).catch((error: unknown) => {
    console.error('cloud: a Word document could not be printed to see whether its text may flow:', error);
    return [];
  });
}

async function printedAsBefore(tree: DocumentTree): Promise<Section[]> {
  const sections = flowOf(tree, new Set());
  const proven = await provenOf(tree, sections);
  const torn = sections
    .filter((section) => !proven.includes(section))
    .flatMap(({ page, lastPage }) => tree.pages.flatMap((_, at) => (at > page && at <= lastPage ? at : [])));
  // Where the text breaks elsewhere, its pages may still flow one by one.
  return torn.length > 0 ? provenOf(tree, flowOf(tree, new Set(torn))) : proven;
}

async function provenOf(tree: DocumentTree, sections: readonly Section[]): Promise<Section[]> {
  if (sections.length === 0) return [];
  const printed = await printedPages(tree, sections);
  const extra = printed.length - tree.pages.length;
  // What takes more pages than it did moves all that follows.
  const starts: number[] = [];
  const shares = sections.map(({ page, lastPage }) => {
    const least = starts.at(-1) ?? 0;
    const found = Array.from({ length: Math.max(1, extra - least + 1) }, (_, by) => {
      const prints = printed.slice(page + least + by, lastPage + least + by + 1);
      // What goes on over pages may move to the next one, so that a word isn’t looked for in all of a book.
      const moved = tree.pages
        .slice(page, lastPage + 1)
        .map((own, at) => movedShare(own, prints.slice(Math.max(0, at - 1), at + 2)));
      return { late: least + by, share: Math.max(...moved) };
    });
    const best = found.reduce((one, other) => (other.share < one.share ? other : one));
    starts.push(best.late);
    return best.share;
  });
  return sections.filter((_, index) => {
    const isWhole = (starts[index + 1] ?? extra) === starts[index];
    return isWhole && (shares[index] ?? 1) <= MOST_MOVED;
  });
}

async function printedPages(tree: DocumentTree, sections: readonly Section[]): Promise<PageContent[]> {
  // Only the room that they take matters.
  const dot = await packed(sharp({ create: { width: 1, height: 1, channels: 3, background: 'white' } }));
  const figures = sections.flatMap(({ blocks }) => figuresIn(blocks.map(({ block }) => block)));
  const pictures = new Map(figures.map((figure) => [figure, { ...figure, ...dot }]));
  const path = join(tmpdir(), 'flowing');
  await writeFile(path, await wordDocument(tree, sections, pictures, new Map()));
  const printed = await printOffice(path, '.docx');
  return withDocument(await readFile(printed), (print) =>
    Array.from({ length: print.pageCount }, (_, index) => print.page(index, readPage)),
  );
}

/** The share of words, or of drawn lines, that stand elsewhere: on one page at another height, or on none of several. */
function movedShare({ content, parts, ground }: PageTree, prints: readonly PageContent[]): number {
  const down = prints.length > 1 ? Infinity : DOWN;
  const words = prints.flatMap((print) => print.words);
  // Programs part some words differently.
  const isThere = (word: Word): boolean =>
    words.some(
      (other) =>
        near(other.base ?? other.y1, word.base ?? word.y1, down) &&
        other.x0 < word.x1 &&
        other.x1 > word.x0 &&
        (other.text.includes(word.text) || word.text.includes(other.text)) &&
        (near(other.x0, word.x0, ASIDE) || near(other.x1, word.x1, ASIDE)),
    );
  const figures = figuresIn(parts.flat(2).flatMap(({ blocks }) => blocks));
  const isDrawn = (rule: Rule, area: Area): boolean =>
    rule.to - rule.from > LINES.shortest &&
    !figures.some((figure) => holds(figure, area)) &&
    !rule.objects.some((object) => ground?.objects?.includes(object));
  const isCovered = (rule: Rule, rules: readonly Rule[], by: number): boolean =>
    rules
      .filter(({ at }) => near(at, rule.at, by))
      .reduce((sum, { from, to }) => sum + Math.max(0, Math.min(to, rule.to) - Math.max(from, rule.from)), 0) >
    LEAST_DRAWN * (rule.to - rule.from);
  const sides = [['across', levelArea, down] as const, ['down', uprightArea, ASIDE] as const];
  const lines = sides.flatMap(([side, areaOf, by]) => {
    const rules = prints.flatMap((print) => print[side]);
    return content[side]
      .filter((rule) => isDrawn(rule, areaOf(rule)))
      .map((rule) => ({ isLost: !isCovered(rule, rules, by) }));
  });
  return Math.max(
    content.words.filter((word) => !isThere(word)).length / Math.max(1, content.words.length),
    lines.filter(({ isLost }) => isLost).length / Math.max(1, lines.length) / 10,
  );
}

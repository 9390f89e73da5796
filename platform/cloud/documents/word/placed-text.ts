import { BuilderElement, Drawing, Run, createTransformation } from 'docx';
import type { Table as WordTable, XmlComponent, Paragraph } from 'docx';
import { blocksInBox } from '../placed/placed-blocks';
import type { PackedPage } from '../placed/packed-page';
import type { TextBox } from '../placed/text-boxes';
import { heightOf, holds, widthOf } from '../area';
import type { Area } from '../area';
import { wordsIn } from '../reading/texts/blocks';
import { joinWords } from '../reading/lines';
import type { Word } from '../reading/lines';
import { onPage, pictureRun } from './pictures';
import { wordBlock } from './word-blocks';
import type { WordContext } from './word-blocks';
import { EMUS, PIXELS, spacer } from './word-text';

const SHAPE = 'http://schemas.microsoft.com/office/word/2010/wordprocessingShape';
/** In letter sizes: room for fonts that are wider, and for a word that is added. */
const ROOM = 2;

const element = (name: string, attributes: Record<string, string | number> = {}, ...children: XmlComponent[]) =>
  new BuilderElement({
    name,
    attributes: Object.fromEntries(Object.entries(attributes).map(([key, value]) => [key, { key, value }])),
    children,
  });

/** All things of the page hang on one paragraph that nobody sees. */
export function placedText(
  { width, height, words, ground, pictures, boxes }: PackedPage,
  all: readonly Word[],
  context: WordContext,
): Paragraph {
  const whole = { x0: 0, y0: 0, x1: width, y1: height };
  const drawn = joinWords(all.filter((word) => !words.some((own) => holds(own, word))));
  const behind =
    'data' in ground
      ? [pictureRun({ ...whole, ...ground }, drawn, onPage(whole, 1, true))]
      : ground.color === 'ffffff'
        ? []
        : [shape(whole, 1, { color: ground.color })];
  // One picture says what all of them show.
  const said = 'data' in ground ? -1 : 0;
  const above = [
    ...pictures.map(
      (picture, index) => (at: number) => pictureRun(picture, index === said ? drawn : '', onPage(picture, at)),
    ),
    ...boxes.map((box) => (at: number) => textBox(box, at, context)),
  ];
  return spacer(0, { children: [...behind, ...above.map((run, index) => run(index + 2))] });
}

/** A box that grows with its text; lines that were not meant to wrap don't, whatever their font. */
function textBox(box: TextBox, zIndex: number, context: WordContext): Run {
  const { blocks, ...area } = blocksInBox(box);
  const isTable = blocks.some(({ block }) => block.kind === 'table');
  const isAtLeft = blocks.every(({ block }) => block.kind === 'paragraph' && /left|justified/.test(block.align));
  const room = isTable ? 0 : ROOM * Math.max(0, ...wordsIn(box).map(({ size }) => size));
  const left = area.x0 - (isAtLeft ? 0 : room);
  const right = area.x1 + room;
  const content = blocks.flatMap((block) => wordBlock({ ...block, left, right }, context));
  return shape({ ...area, x0: left, x1: right }, zIndex, { content: isTable ? [...content, spacer(0)] : content });
}

/** With text, or behind all else. */
function shape(
  area: Area,
  zIndex: number,
  { content, color }: { content?: (Paragraph | WordTable)[]; color?: string },
): Run {
  const [cx, cy] = [widthOf(area), heightOf(area)].map((side) => Math.round(side * EMUS)) as [number, number];
  const sides = { lIns: 0, tIns: 0, rIns: 0, bIns: 0 };
  const graphic = element(
    'wps:wsp',
    {},
    element('wps:cNvSpPr', { txBox: 1 }),
    element(
      'wps:spPr',
      {},
      element('a:xfrm', {}, element('a:off', { x: 0, y: 0 }), element('a:ext', { cx, cy })),
      element('a:prstGeom', { prst: 'rect' }, element('a:avLst')),
      color ? element('a:solidFill', {}, element('a:srgbClr', { val: color })) : element('a:noFill'),
    ),
    ...(content ? [element('wps:txbx', {}, element('w:txbxContent', {}, ...content))] : []),
    element('wps:bodyPr', { wrap: 'square', ...sides, anchor: 't' }, element('a:spAutoFit')),
  );
  const transformation = createTransformation({ width: widthOf(area) * PIXELS, height: heightOf(area) * PIXELS });
  const drawing = new Drawing(
    { type: 'graphic', uri: SHAPE, transformation, content: graphic, lockAspectRatio: false },
    { floating: onPage(area, zIndex, !content), docProperties: { name: 'Text' } },
  );
  return new Run({
    children: [element('mc:AlternateContent', {}, element('mc:Choice', { Requires: 'wps' }, drawing))],
  });
}

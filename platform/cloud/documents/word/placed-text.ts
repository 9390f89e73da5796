import { BuilderElement, Drawing, Paragraph, Run, createTransformation } from 'docx';
import type { Table as WordTable, XmlComponent } from 'docx';
import { layOut } from '../placed/box-layout';
import type { LaidBox, LaidParagraph } from '../placed/box-layout';
import { SOFT_HYPHEN, newWidth } from '../placed/letter-widths';
import type { TextBox } from '../placed/text-boxes';
import { heightOf, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { Table } from '../reading/blocks';
import { onPage, pictureRun } from './pictures';
import type { PlacedPage } from './placed-pages';
import { wordBlock } from './word-blocks';
import type { WordContext } from './word-blocks';
import { wordTable } from './word-table';
import { ALIGNMENTS, EMUS, PIXELS, lineSpacing, endOf, spacer, twips, wordRuns } from './word-text';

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
  { ground, pictures, boxes, tables, drawn }: PlacedPage,
  whole: Area,
  context: WordContext,
): Paragraph {
  const write = (table: Table): WordTable => wordTable(table, table.x0, (block) => wordBlock(block, context));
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
    ...tables.map((table) => (at: number) => shape(table, at, { content: [write(table), spacer(0)] })),
    ...boxes.map((box) => (at: number) => textBox(box, at)),
  ];
  return spacer(0, { children: [...behind, ...above.map((run, index) => run(index + 2))] });
}

/** A box that grows with its text. */
function textBox(box: TextBox, zIndex: number): Run {
  const laid = layOut(box, SOFT_HYPHEN);
  const content = laid.paragraphs.map((each) => paragraphOf(each, laid));
  return shape(withRoom(laid, box), zIndex, { content });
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

/** Lines that were not meant to wrap don't, whatever their font. */
function withRoom(laid: LaidBox, { align }: TextBox): Area {
  const size = laid.paragraphs[0]?.words[0]?.size ?? 0;
  const room = laid.isWrapped ? 0 : ROOM * size;
  return {
    ...laid,
    x0: laid.x0 - { left: 0, justified: 0, center: room / 2, right: room }[align],
    x1: laid.x1 + { left: room, justified: room, center: room / 2, right: 0 }[align],
  };
}

function paragraphOf(paragraph: LaidParagraph, { align, isRightToLeft, x0, x1 }: LaidBox): Paragraph {
  const { words, spacing, sign, indent, firstIndent, pitch, before, lineCount, room } = paragraph;
  const [first, ...others] = words;
  // Behind a sign that is wider than its place, a tab would lead far away.
  const hasRoom = !!sign && (newWidth(sign) ?? widthOf(sign)) < -firstIndent;
  const tab = hasRoom ? { at: 0, isAtRight: false, hasDots: false } : undefined;
  const signed = sign && first ? [sign, { ...first, tab }, ...others] : words;
  return new Paragraph({
    children: wordRuns(signed, spacing),
    alignment: ALIGNMENTS[align],
    ...endOf(words),
    spacing: { before: twips(before), after: 0, ...lineSpacing(pitch, words) },
    indent: {
      left: twips(indent),
      ...(align === 'left' && lineCount > 1 && { right: twips(x1 - x0 - indent - room) }),
      ...(firstIndent < 0 ? { hanging: twips(-firstIndent) } : { firstLine: twips(firstIndent) }),
    },
    ...(isRightToLeft && { bidirectional: true }),
  });
}

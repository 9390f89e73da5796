import { fontName } from '../page-objects';
import { direct, lib, readFloats, scratch } from '../pdfium';
import type { Character } from '../pdfium';
import { useOf } from '../recognition/text-layer';
import type { Use } from '../recognition/text-layer';
import { ShownFont } from './shown-font';
import type { Font } from './lines';

/** Text recognition lays letters over a scan that nobody sees: our own in this font, others in one of the usual. */
const RECOGNISED_FONT = 'GlyphLessFont';
const [OUTLINE, WITH_OUTLINE, INVISIBLE] = [1, 2, 3];

export interface Style {
  font: Font;
  /** By how much the text's own space is stretched. */
  scale: number;
  isRecognised: boolean;
}

/** How the letters of a page look; those of one text look alike. */
export function stylesIn(text: number, characters: readonly Character[]): (character: Character) => Style | undefined {
  const fonts = new Map<string, ShownFont>();
  const texts = new Map<number, ReturnType<typeof readText>>();
  for (const character of characters) {
    const { text: letter, index } = character;
    if (!letter.trim()) continue;
    const object = direct.FPDFText_GetTextObject(text, index);
    const own = texts.get(object) ?? readText(text, index, object, fonts);
    texts.set(object, own);
    own.shown.add(letter, own.handle, inkOf(character, own.across));
  }
  const styles = new Map(
    [...texts].map(([object, { shown, color, scale, isInvisible }]): [number, Style] => {
      const isOwn = shown.name.startsWith(RECOGNISED_FONT);
      // What a recognition calls its letters tells those who look for a likely font.
      const like = isOwn
        ? {
            ...{ bold: shown.name.includes('-Bold'), italic: false, family: shown.name.replace('-Bold', '') },
            ...hiddenOf(useOf(shown.name)),
          }
        : shown.like;
      return [object, { font: { ...like, ...(color && { color }) }, scale, isRecognised: isOwn || isInvisible }];
    }),
  );
  return ({ index }) => styles.get(direct.FPDFText_GetTextObject(text, index));
}

const hiddenOf = (use: Use | undefined): Pick<Font, 'isHidden' | 'isDoubtful'> => ({
  ...((use === 'Hidden' || use === 'Doubtful') && { isHidden: true }),
  ...(use === 'Doubtful' && { isDoubtful: true }),
});

/** How wide a letter is drawn, in sizes of its font; undefined where its box doesn't tell. */
const inkOf = ({ box, ink, angle, size }: Character, across: number): number | undefined =>
  Math.abs(Math.sin(angle)) < 0.01 && box[3] - box[1] > ink[3] - ink[1] && size * across > 0
    ? (ink[2] - ink[0]) / (size * across)
    : undefined;

function readText(text: number, index: number, object: number, fonts: Map<string, ShownFont>) {
  const handle = lib.FPDFTextObj_GetFont(object);
  const name = fontName(handle).replace(/^[A-Z]{6}\+/, '');
  const mode = lib.FPDFTextObj_GetTextRenderMode(object);
  // An outline in the colour of the letters is there for a bolder look.
  const isBolder = mode === WITH_OUTLINE;
  // A font may come in several parts, each with some of its letters.
  const key = `${name || handle} ${isBolder}`;
  const shown = fonts.get(key) ?? new ShownFont(name, isBolder, lib.FPDFFont_GetFlags(handle), fonts);
  fonts.set(key, shown);
  const [across, scale] = scratch(24, (p) => {
    if (!lib.FPDFText_GetMatrix(text, index, p)) return [0, 0];
    const [a = 0, b = 0, c = 0, d = 0] = readFloats(p, 4);
    return [Math.hypot(a, b), Math.hypot(c, d)];
  });
  return {
    handle,
    shown,
    color: colorOf(text, index, mode === OUTLINE ? 'FPDFText_GetStrokeColor' : 'FPDFText_GetFillColor'),
    scale,
    across,
    isInvisible: mode === INVISIBLE,
  };
}

function colorOf(
  text: number,
  index: number,
  read: 'FPDFText_GetFillColor' | 'FPDFText_GetStrokeColor',
): string | undefined {
  return scratch(16, (p) => {
    if (!lib[read](text, index, p, p + 4, p + 8, p + 12)) return undefined;
    const parts = [0, 4, 8].map((offset) => lib.pdfium.getValue(p + offset, 'i32') & 0xff);
    return Math.max(...parts) < 24 ? undefined : parts.map((part) => part.toString(16).padStart(2, '0')).join('');
  });
}

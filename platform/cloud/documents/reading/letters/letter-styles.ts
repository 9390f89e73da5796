import { fontName } from '../../page-objects';
import { direct, lib, readFloats, scratch } from '../../pdfium';
import type { Character } from '../../pdfium';
import { useOf } from '../../recognition/text-layer';
import type { Font } from '../lines';
import { colorOf } from '../../object-color';
import { usualFont } from './shown-font';
import type { ShownFont } from './shown-font';

/** Text recognition lays letters over a scan that nobody sees: our own in this font, others in one of the usual. */
const RECOGNISED_FONT = 'GlyphLessFont';
const OUTLINE = 1;
const WITH_OUTLINE = 2;
const INVISIBLE = 3;
/** Nobody sees what these lack to black, and a pattern has no color of its own. */
const NO_COLOR = /^(?:0.|1[0-7]){3}$|pattern/;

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
  for (const { text: letter, index } of characters) {
    if (!letter.trim()) continue;
    const object = direct.FPDFText_GetTextObject(text, index);
    const own = texts.get(object) ?? readText(text, index, object, fonts);
    texts.set(object, own);
    own.shown.letters.set(letter, own.handle);
  }
  const all = [...fonts.values()];
  const likes = new Map(all.map((font) => [font, recognisedFont(font) ?? usualFont(font, all)]));
  const styles = new Map(
    [...texts].map(([object, { shown, color, scale, isInvisible }]): [number, Style] => {
      const font = { ...(likes.get(shown) as Font), ...(!NO_COLOR.test(color) && { color }) };
      return [object, { font, scale, isRecognised: isInvisible || shown.name.startsWith(RECOGNISED_FONT) }];
    }),
  );
  return ({ index }) => styles.get(direct.FPDFText_GetTextObject(text, index));
}

/** What a recognition calls its letters tells those who look for a likely font. */
function recognisedFont({ name }: ShownFont): Font | undefined {
  if (!name.startsWith(RECOGNISED_FONT)) return undefined;
  const use = useOf(name);
  return {
    ...{ bold: name.includes('-Bold'), italic: false, family: name.replace('-Bold', '') },
    ...((use === 'Hidden' || use === 'Doubtful') && { isHidden: true }),
    ...(use === 'Doubtful' && { isDoubtful: true }),
  };
}

function readText(text: number, index: number, object: number, fonts: Map<string, ShownFont>) {
  const handle = lib.FPDFTextObj_GetFont(object);
  const name = fontName(handle).replace(/^[A-Z]{6}\+/, '');
  const mode = lib.FPDFTextObj_GetTextRenderMode(object);
  // An outline in the colour of the letters is there for a bolder look.
  const isBolder = mode === WITH_OUTLINE;
  // A font may come in several parts, each with some of its letters.
  const key = `${name || handle} ${isBolder}`;
  const shown = fonts.get(key) ?? { name, flags: lib.FPDFFont_GetFlags(handle), isBolder, letters: new Map() };
  fonts.set(key, shown);
  return {
    handle,
    shown,
    color: colorOf({ handle: object }, mode === OUTLINE ? 'FPDFPageObj_GetStrokeColor' : 'FPDFPageObj_GetFillColor'),
    scale: scratch(24, (p) => (lib.FPDFText_GetMatrix(text, index, p) ? Math.hypot(...readFloats(p, 4).slice(2)) : 0)),
    isInvisible: mode === INVISIBLE,
  };
}

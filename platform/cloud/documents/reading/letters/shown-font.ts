import { plainStrokes } from './letter-strokes';
import type { Font } from '../lines';

/** What a font says of itself: bits of its flags. */
const EVEN = 0x01;
const SERIF = 0x02;
const NOT_SYMBOLIC = 0x20;
const ITALIC = 0x40;
const BOLD = /bold|black|heavy|demi|^(?:cm|ec|sf)(?:ss)?bx|-(?:bd|blk|hv|medi(?!um))/i;
/** Fonts that everybody has, with the names of those that look much like them. */
const FAMILIES = [
  [/courier|mono|typewriter|^(?:cm|ec|sf)(?:sl)?tt/i, 'Courier New'],
  [/calibri|carlito|^lato\b/i, 'Calibri'],
  [/cambria|caladea|georgia/i, 'Cambria'],
  [/sans|arial|helvet|gothic|^(?:cm|ec|sf)ss/i, 'Arial'],
  [/times|nimbusrom|lmrom|^(?:cm|ec|sf)/i, 'Times New Roman'],
] as const;

/** A font of the document, as far as a page shows its letters. */
export interface ShownFont {
  name: string;
  flags: number;
  /** Whether an outline makes its letters bolder. */
  isBolder: boolean;
  /** Which part of it draws each letter. */
  letters: Map<string, number>;
}

/** The font of everybody's machine that is most like one of those that a page shows. */
export function usualFont({ name, flags, isBolder }: ShownFont, fonts: readonly ShownFont[]): Omit<Font, 'color'> {
  // A few letters may not tell, slanted ones have tails, and fonts without a name may draw others.
  const strokes = fonts
    .filter((font) => name !== '' && familyOf(font.name) === familyOf(name))
    .flatMap((font) => plainStrokes(font.letters));
  const isPlain = strokes.length > 0 ? strokes.includes(true) : (flags & (SERIF | NOT_SYMBOLIC)) === NOT_SYMBOLIC;
  const likely = (flags & EVEN) !== 0 ? 'Courier New' : isPlain ? 'Arial' : 'Times New Roman';
  return {
    bold: isBolder || BOLD.test(name),
    italic: (flags & ITALIC) !== 0 || /ital|obli|slant/i.test(name),
    ...(/caps|csc|^(?:ec|sf)[cx]c/i.test(name) && { hasSmallCapitals: true }),
    name,
    family: FAMILIES.find(([form]) => form.test(name))?.[1] ?? likely,
  };
}

/** What the names of its styles begin with; “X-Sans” and “X-Serif” are two families. */
const familyOf = (name: string): string =>
  name.replace(/(?<!^)(?:[-, ](?!sans|serif|slab)|PS|MT$|bold|ital|obli|regular|roman).*/i, '');

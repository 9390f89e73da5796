import type { Font } from './lines';

/** Names of fonts within the documents' own, with the family that everybody has. Many names hold a second word. */
const FAMILIES: readonly (readonly [RegExp, string])[] = [
  [/courier|mono|consol|typewriter|menlo|fixed|^(?:cm|ec|sf|tx)\w*tt/i, 'Courier New'],
  [/calibri|carlito/i, 'Calibri'],
  [/cambria|caladea/i, 'Cambria'],
  [/georgia|garamond/i, 'Georgia'],
  [/verdana|dejavusans/i, 'Verdana'],
  [/arial|helvet|sans|gothic|grotesk|tahoma|segoe|inter|roboto|lato|montserrat/i, 'Arial'],
  [/nimbussan|heros|avenir|futura|frutiger|univers|myriad|optima|trebuc|lucidagrande|biolinum/i, 'Arial'],
  // The sans-serif fonts that come with TeX.
  [/^(?:cmss|ecss|sfs[isox]|sfss)/i, 'Arial'],
  [/times|roman|serif|rom/i, 'Times New Roman'],
];
/** TeX shortens these words, as other makers of fonts do. */
const BOLD = /bold|black|heavy|demi|medi(?!um)|^lin\w+t[bz]i?$|^(?:cm|ec|sf)\w*(?:bx|sx)/i;
const ITALIC = /ital|oblique|slant|^lin\w+t[bz]?i$|^(?:cm|ec|sf)\w*(?:ti|sl|si|so|mi)/i;

/** What a font says of itself: bits of its flags. */
const [SERIF, NOT_SYMBOLIC] = [0x02, 0x20];

/** The style of a font by its name in the document, and by its flags where the name says nothing. */
export function fontStyle(fullName: string, flags: number): Omit<Font, 'color'> {
  const name = fullName.replace(/^[A-Z]{6}\+/, '');
  const isPlain = (flags & (SERIF | NOT_SYMBOLIC)) === NOT_SYMBOLIC;
  return {
    bold: BOLD.test(name),
    italic: ITALIC.test(name),
    family: FAMILIES.find(([form]) => form.test(name))?.[1] ?? (isPlain ? 'Arial' : 'Times New Roman'),
  };
}

import type { PdfFile } from '../objects/pdf-file';
import { Dict, PdfString, isName } from '../objects/types';
import type { PdfValue } from '../objects/types';

export const MULTILINE = 1 << 12;
export const PASSWORD = 1 << 13;
export const PUSH_BUTTON = 1 << 16;
export const COMBO = 1 << 17;

const INHERITED = ['FT', 'Ff', 'V', 'DA', 'Q', 'Opt', 'MaxLen', 'I', 'TI'];

export function hasFlag(file: PdfFile, field: Dict, flag: number): boolean {
  return ((file.number(field.get('Ff')) ?? 0) & flag) !== 0;
}

/** Whether it is a field for text, or one that offers texts to choose from. */
export function showsText(field: Dict): boolean {
  return isName(field.get('FT'), 'Tx') || isName(field.get('FT'), 'Ch');
}

/** A form field's box, with the values that it inherits from the fields above it. */
export function completeWidget(file: PdfFile, widget: Dict): Dict {
  const complete = new Dict(widget);
  file.inheritFromParents(complete, INHERITED);
  complete.delete('Parent');
  const look = file.text(complete.get('DA')) ?? '';
  // Text without a font isn't drawn.
  if (look && !/\sTf\b/.test(look)) complete.set('DA', PdfString.ofText(`${formFont(file)} ${look}`));
  if (isName(complete.get('FT'), 'Ch') && hasFlag(file, complete, COMBO)) {
    // What is shown of a menu's choice may differ from what is stored, and be stored for another choice.
    complete.set('V', PdfString.ofText(shownText(file, complete))).delete('Opt');
    return complete;
  }
  const chosen = chosenOptions(file, complete);
  if (chosen.length > 0 && !complete.has('I')) complete.set('I', chosen);
  return complete;
}

/** The font that fields have unless they name one. */
function formFont(file: PdfFile): string {
  const look = file.text(file.dict(file.catalog.get('AcroForm'))?.get('DA')) ?? '';
  return /\/\S+\s+[\d.]+\s+Tf\b/.exec(look)?.[0] ?? '/Helv 0 Tf';
}

/** The places of a list's chosen options; many programs store only their values. */
export function chosenOptions(file: PdfFile, field: Dict): number[] {
  if (!isName(field.get('FT'), 'Ch')) return [];
  const value = file.get(field.get('V'));
  const chosen = new Set((Array.isArray(value) ? value : [value]).map((each) => textOf(file, each)));
  const options = file.array(field.get('Opt')) ?? [];
  return [...options.keys()].filter((index) => chosen.has(readOption(file, options[index] ?? null).stored));
}

/** What a text or choice field shows. */
export function shownText(file: PdfFile, field: Dict): string {
  const value = file.get(field.get('V'));
  if (isName(field.get('FT'), 'Ch')) {
    const options = (file.array(field.get('Opt')) ?? []).map((option) => readOption(file, option));
    if (!hasFlag(file, field, COMBO) && options.length > 0) return options.map(({ shown }) => shown).join('\n');
    const chosen = textOf(file, Array.isArray(value) ? value[0] : value);
    return options.find(({ stored }) => stored === chosen)?.shown ?? chosen;
  }
  return textOf(file, value);
}

function readOption(file: PdfFile, option: PdfValue): { stored: string; shown: string } {
  const value = file.get(option);
  if (!Array.isArray(value)) return { stored: textOf(file, value), shown: textOf(file, value) };
  return { stored: textOf(file, value[0]), shown: textOf(file, value[1]) };
}

function textOf(file: PdfFile, value: PdfValue | undefined): string {
  const found = file.get(value);
  if (found instanceof PdfString) return found.text;
  if (found !== null && typeof found === 'object' && 'data' in found) return new PdfString(found.data.read()).text;
  return '';
}

import { CHARACTER_CLASS } from '../objects/parser';

/** How many graphics states (`q`) a piece of page content leaves open; negative when it closes more than it opens. */
export function openStates(content: Buffer): number {
  let open = 0;
  const end = content.length;
  for (let at = 0; at < end; at++) {
    const code = content[at] ?? 0;
    if (code === 0x28) at = endOfString(content, at);
    else if (code === 0x25) while (at < end && content[at] !== 10 && content[at] !== 13) at++;
    else if (CHARACTER_CLASS[code] === 0) {
      const start = at;
      while (at < end && CHARACTER_CLASS[content[at] ?? 0] === 0) at++;
      const isAlone = at === start + 1 && content[start - 1] !== 0x2f;
      if (isAlone && code === 0x71) open++;
      else if (isAlone && code === 0x51) open--;
      else if (code === 0x49 && at === start + 2 && content[start + 1] === 0x44) at = endOfInlineImage(content, at);
      at--;
    }
  }
  return open;
}

function endOfString(content: Buffer, start: number): number {
  let depth = 0;
  for (let at = start; at < content.length; at++) {
    const code = content[at];
    if (code === 0x5c) at++;
    else if (code === 0x28) depth++;
    else if (code === 0x29 && --depth === 0) return at;
  }
  return content.length;
}

/** The data of an inline image may hold any letters; it ends at an `EI` that stands alone. */
function endOfInlineImage(content: Buffer, start: number): number {
  for (let at = content.indexOf('EI', start, 'latin1'); at >= 0; at = content.indexOf('EI', at + 1, 'latin1')) {
    const stands = CHARACTER_CLASS[content[at - 1] ?? 0] === 1;
    if (stands && (at + 2 >= content.length || CHARACTER_CLASS[content[at + 2] ?? 0] !== 0)) return at + 2;
  }
  return content.length;
}

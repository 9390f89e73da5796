import { CHARACTER_CLASS, REGULAR, WHITE } from '../objects/parser';
import { skipString } from '../objects/scan';

export interface States {
  /** How many saved graphics states are still open at the end; `q` saves one and `Q` restores it. */
  readonly open: number;
  /** The content without superfluous `Q`; undefined when it had none. */
  readonly corrected: Buffer | undefined;
}

/** Counts the saved graphics states in a part of a page's content; `openBefore` are open at its beginning. */
export function followStates(content: Buffer, openBefore: number): States {
  let open = openBefore;
  let corrected: Buffer | undefined;
  const end = content.length;
  for (let at = 0; at < end; at++) {
    const code = content[at] ?? 0;
    if (code === 0x28) at = skipString(content, at, end) - 1;
    else if (code === 0x25) while (at < end && content[at] !== 10 && content[at] !== 13) at++;
    else if (CHARACTER_CLASS[code] === REGULAR) {
      const start = at;
      while (at < end && CHARACTER_CLASS[content[at] ?? 0] === REGULAR) at++;
      // After a slash, the letters are a name and no operator.
      const length = content[start - 1] === 0x2f ? 0 : at - start;
      if (length === 1 && code === 0x71) open++;
      else if (length === 1 && code === 0x51 && open > 0) open--;
      else if (length === 1 && code === 0x51) {
        corrected ??= Buffer.from(content);
        corrected[start] = 0x20;
      } else if (length === 2 && code === 0x49 && content[start + 1] === 0x44) at = endOfInlineImage(content, at);
      at--;
    }
  }
  return { open, corrected };
}

/** Finds the end of an inline image. Its data may contain any letters, so only a separate word `EI` counts. */
function endOfInlineImage(content: Buffer, start: number): number {
  for (let at = content.indexOf('EI', start, 'latin1'); at >= 0; at = content.indexOf('EI', at + 1, 'latin1')) {
    const stands = CHARACTER_CLASS[content[at - 1] ?? 0] === WHITE;
    if (stands && (at + 2 >= content.length || CHARACTER_CLASS[content[at + 2] ?? 0] !== REGULAR)) return at + 2;
  }
  return content.length;
}

import { DOUBTFUL, LIKELY, POSSIBLE, SURE } from '../certainty';
import { chanceOf } from '../message';
import type { Message } from '../message';
import { STILL_LOCKED } from '../notes';
import type { Values } from '../steps';
import type { Editing } from './editing';

/** What others may do with a document, and how people speak of it. */
const RIGHTS: readonly (readonly [right: string, says: RegExp])[] = [
  ['print', /print/i],
  ['copy', /\bcop(?:y|ies|ied)/i],
  ['modify', /chang|edit|alter|modif/i],
  ['annotate', /comment|remark|annotat/i],
  ['form', /\bfill|\bfields?\b/i],
  ['assemble', /assembl/i],
];

/** "Nobody should print it either", "printing is forbidden" */
const FORBIDS =
  /\b(?:nobody|no ?one|not?|never|(?:ca|do|does|is|are|must|should|wo)n['’]?t|cannot|without|stop|prevent|impossible|forbid)\b(?:(?!\bbut\b)[^.,;])*|\w+ing (?:is |be )?(?:not |forbidden|prohibited)/i;

/** "They must not be able to change anything" */
export const speaksOfRights = (message: Message): boolean =>
  chanceOf(message, 'protect-pdf permissions') > LIKELY ||
  RIGHTS.some(([, says]) => says.test(FORBIDS.exec(message.text)?.[0] ?? ''));

/** What others may still do with locked documents. */
export function rightsFor(editing: Editing): Values {
  const { draft, message } = editing;
  const { text } = message;
  if (!speaksOfRights(message)) return {};
  const old = draft.settingAt(draft.indexOf('protect-pdf'), 'permissions').split(',').filter(Boolean);
  const forbidden = FORBIDS.exec(text)?.[0] ?? '';
  const isMeant = (right: string, least: number): boolean => chanceOf(message, `protect-pdf ${right}`) > least;
  // "No, keep the printing"
  const isForbidden = (right: string, says: RegExp): boolean => says.test(forbidden) && !isMeant(right, SURE);
  const named = RIGHTS.flatMap(([right, says]) =>
    says.test(text) && !isForbidden(right, says) && isMeant(right, DOUBTFUL) ? right : [],
  );
  const isSomeForbidden = RIGHTS.some((each) => isForbidden(...each));
  const allowed = RIGHTS.flatMap(([right, says]) => {
    if (named.includes(right)) return right;
    if (isForbidden(right, says)) return [];
    if (old.length > 0) return old.includes(right) ? right : [];
    // "They may print, but not copy" says all.
    if (named.length > 0 && isSomeForbidden) return [];
    // Whoever only says what nobody may do leaves the rest allowed.
    const least = named.length > 0 ? SURE : forbidden === '' ? LIKELY : POSSIBLE;
    return isMeant(right, least) ? right : [];
  });
  const isSharp = allowed.includes('print') && (!old.includes('print') || old.includes('print-hq'));
  if (editing.stands('protect-pdf') && old.length === 0) {
    editing.told.push(STILL_LOCKED);
    editing.mustShow = true;
  }
  return { permissions: [...allowed, ...(isSharp ? ['print-hq'] : [])].join(',') || 'none' };
}

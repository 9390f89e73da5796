import { CERTAIN, DOUBTFUL, LIKELY, POSSIBLE, SURE } from '../certainty';
import { chanceOf } from '../message';
import { STILL_LOCKED, WHICH_RIGHTS } from '../notes';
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

/** What others may still do with locked documents. */
export function rightsFor(editing: Editing): Values {
  const { draft, message } = editing;
  const { text } = message;
  if (chanceOf(message, 'protect-pdf permissions') < LIKELY) return {};
  const old = draft.settingAt(draft.indexOf('protect-pdf'), 'permissions').split(',').filter(Boolean);
  const forbidden = FORBIDS.exec(text)?.[0] ?? '';
  // Whoever only says what nobody may do leaves the rest allowed.
  const isOnlyForbidden = old.length === 0 && RIGHTS.every(([, says]) => !says.test(text.replace(forbidden, '')));
  const allowed = RIGHTS.flatMap(([right, says]) => {
    const stands = old.includes(right);
    // Whoever speaks of a right that stands or is missing mostly wants that changed; the others stay.
    const isKept = old.length > 0 && !says.test(text);
    const least = isOnlyForbidden ? POSSIBLE : old.length === 0 ? LIKELY : stands ? CERTAIN : DOUBTFUL;
    const chance = chanceOf(message, `protect-pdf ${right}`);
    const isForbidden = says.test(forbidden);
    if (isOnlyForbidden && isForbidden) return [];
    if (old.length === 0 && says.test(text) && chance > DOUBTFUL && (chance < SURE || isForbidden))
      editing.unclear = WHICH_RIGHTS;
    return (isKept ? stands : chance > least) ? right : [];
  });
  const isSharp = allowed.includes('print') && (!old.includes('print') || old.includes('print-hq'));
  if (editing.stands('protect-pdf') && old.length === 0) {
    editing.told.push(STILL_LOCKED);
    editing.mustShow = true;
  }
  return { permissions: [...allowed, ...(isSharp ? ['print-hq'] : [])].join(',') || 'none' };
}

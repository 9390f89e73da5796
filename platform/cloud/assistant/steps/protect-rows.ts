/*
 * Reads the settings for locking, unlocking and watermarking a PDF out of plain sentences. Each
 * row pairs the phrases that ask for a step with a `read` that turns the text into text values.
 * The protection reader first rewrites tricky wordings, then takes rights and passwords from the
 * rewritten text; for the rights, the parts of each sentence are sorted into forbidding and
 * allowing ones. The watermark reader tries tables and patterns in order, and the first that fits
 * wins.
 */
import { secretIn } from '../reading/names';
import { pagesIn } from '../reading/pages';
import { quotesIn } from '../reading/quotes';
import { wordsOf } from '../reading/words';
import { choose, only } from './step-row';
import type { StepRow, Values } from './step-row';

/**
 * Locking and unlocking both hand this list to `secretIn`, so a word added for one counts for the
 * other too.
 */
const PASSWORD = 'password passwort passcode passphrase pw pin code key protect lock encrypt type enter'.split(' ');

/** What a document can allow, with the words that speak of it. */
const PERMISSIONS: readonly (readonly [names: readonly string[], says: RegExp])[] = [
  [['print', 'print-hq'], /print/i],
  [['copy'], /\bcop(?:y|ied|ies)|\bextract/i],
  [['modify', 'annotate', 'form', 'assemble'], /\bchang|edit|\bmodif|\balter|\btamper|\bread[- ]only/i],
  [['annotate'], /\bcomment|\bannotat/i],
  [['form'], /\bfill/i],
];

/** "They can only look at it." */
const LOOK_ONLY = /\bonly (?:be )?(?:(?:able|allowed) to )?(?:read|view|look)/i;
/** What forbids, beside the words that say no. */
const BARRED =
  /\b(?:except|but|kept? [^.,]*from|off|against|lock\w* for|only (?:i|we|me|with)|read[- ]only|un(?:edit|print)able)\b/i;
const NO = ['not', 'cannot', 'nobody', 'without', 'forbid'];
const GRANTED = /\b(?:allow|permit|may\b|can\b|able\b|let\b|fine\b|ok(?:ay)?\b|yes\b)/i;

/** "The password for changing", as opposed to the one for opening. */
const OWNERS = /\bowner|\b(?:for|to) (?:chang|edit)/i;

/**
 * The readers named here are function declarations further down, which are hoisted; as `const`
 * arrows they would throw while this array is built.
 */
export const PROTECT_ROWS: readonly StepRow[] = [
  {
    id: 'protect-pdf',
    title: 'Protect',
    does: 'locks the documents with a password',
    called: 'password; lock',
    topic: 'password',
    mentions: '^password; ^first|last password; with|using|by password; password #|@|""',
    says: `
      lock; locked; add|want|use|change|make * password; want|make * password locked document; owner password;
      different|new password; should|must|want ask * password|code|pin|""; open * type|enter;
      without * password * nobody|cannot|not; nobody|cannot|not * open|read|make|come without * password;
      nobody|forbid|against * copy|print|change|open; people|they * not|cannot|only copy|print|change|open;
      anything|everything except|but copy|print|change; people may copy|print|change|fill; not copy|print|change;
      cannot be copy|print|change; not let|allow * copy|print|change; be impossible * copy|print|change;
      copy|print|change * cannot|forbid|allow; copy|print|change * not possible;
      only|just allow|i|me|we|people * copy|print|change|open; allow * copy|print|change|fill * only;
      allow only|just copy|print|change; allow * fill; make|replace|turn off * copy|print|change;
      copy|print|change off; nobody|people|they|forbid|not * copy text; may|can|should only read|look; read only;
      uneditable|unprintable`,
    // A plain "lock them" asks for a password to open the file, and forbids nothing.
    initial: { permissions: '' },
    read: readProtection,
  },
  {
    id: 'unprotect-pdf',
    title: 'Unlock',
    does: 'takes the password off',
    called: 'unlock',
    topic: 'password',
    mentions: 'password is',
    says: `
      unlock; remove * password|lock|forbid; remove * password #|@|""; make|take * password|lock * off|out|away;
      make|take off|away * password|lock; open without * password; want|make * without password; want * without$;
      want * without one$; allow * copy|print|change again; not ask * password`,
    complaints: `
      are|is|came|were|theyre locked; are|is|came|were|theyre password locked;
      has|have|got|there|theres|came|come * password; not want|remember type|enter * time|password|code;
      sends * password|locked; password * gone|off|away; want * password gone|off|away; ask for password;
      locked document; password locked document; not|cannot remember|know * password; i|we cannot open;
      i|we * skip|forgot|lost * password`,
    read: (text) => only('password', secretIn(text, PASSWORD) ?? quotesIn(text)[0]),
  },
  {
    id: 'watermark-pdf',
    title: 'Add watermark',
    does: 'puts an image on the pages',
    called: 'watermark',
    topic: 'pages',
    says: `
      watermark; mark * draft|confidential|copy|paid|final|sample|""; company|companys * page;
      add|write|print * draft|confidential|paid|sample|urgent|void|approved|"" * page|document|across|diagonally;
      add|write|print "" on; add * picture * page|document; confidential watermark`,
    read: readWatermark,
  },
];

function readProtection(said: string, standing: Values = {}): Values {
  // "Can you change the password?" would otherwise grant changes, since "can" counts as leave and
  // "chang" as a right. The passwords are also sought in this rewritten text, not in `said`.
  const text = said
    // "Change the password" speaks of no rights.
    .replace(/\b(?:chang\w*|edit\w*) (?=(?:the |my |its |that )?(?:pass|pin\b|code\b))/gi, '')
    // "Forbid copying, but not printing."
    .replace(/(?<=\b(?:forbid|prevent|block|ban|disallow|prohibit|stop|no|nobody)\b[^.;]*)\bbut not\b/gi, 'but allow')
    // "Print and nothing else" and "nothing but print" only allow printing.
    .replace(/\b(?:and|but) nothing (?:else|more)\b/gi, 'only')
    .replace(/\bnothing\b[^.,;]*\b(?:except|but|other than)\b/gi, 'may only');
  const permissions = permissionsIn(text, standing['permissions']?.split(',').filter(Boolean) ?? []);
  // An empty array is truthy, so "they may only read it" still yields `permissions: ''`. Going
  // through `only` would drop that empty text, and the wish with it.
  const rights = permissions && { permissions: permissions.join(',') };
  // "Elm-1 for opening and Oak-2 for changing."
  const parts = text.split(/[.;,]\s|\band\b/);
  const [ownerPassword, userPassword] = [true, false].map((isOwners) =>
    secretIn(parts.filter((part) => OWNERS.test(part) === isOwners).join('. '), PASSWORD),
  );
  if (ownerPassword && userPassword) return { userPassword, ownerPassword, ...rights };
  // With a single password to place, any rights in the text make it the owner's, unless the text
  // says "to open" or "for opening". Without rights or the word "owner" it is the one for opening.
  const isOwners = /\bowner/i.test(text) || (rights && !/\b(?:to|for) open/i.test(text));
  const name = isOwners ? 'ownerPassword' : 'userPassword';
  return { ...only(name, secretIn(text, PASSWORD) ?? quotesIn(text)[0]), ...rights };
}

/**
 * Results are filtered from this list, so it fixes their order, and a right missing here can't be
 * returned. "print-hq" has to stay behind "print": judge.ts strips it together with the comma
 * before it.
 */
const ALL = ['print', 'modify', 'copy', 'annotate', 'form', 'assemble', 'print-hq'];

/** What people may do after this text, and `before` it; undefined where it speaks of no rights. */
function permissionsIn(text: string, before: readonly string[]): string[] | undefined {
  if (LOOK_ONLY.test(text)) return [];
  const { barring, allowing } = partsOf(text);
  const named = (parts: readonly string[]): string[] =>
    PERMISSIONS.flatMap(([names, says]) => (says.test(parts.join(' ')) ? names : []));
  const barred = named(barring);
  const granted = named(allowing.filter((part) => GRANTED.test(part)));
  if (barred.length === 0 && granted.length === 0) return undefined;
  // A ban on a step without rights takes away from the full list: "not copy" leaves the other six.
  // With "copy" standing, "they may print" adds to it and gives print,copy,print-hq.
  const others = barred.length > 0 && before.length === 0 ? ALL : before;
  // "They may only print" drops what stood before and gives print,print-hq. The check on `barred`
  // keeps "read only" from emptying the list: that text bars changes, but leaves printing and
  // copying.
  const kept = /\bonly\b/i.test(text) && barred.length === 0 ? [] : others.filter((name) => !barred.includes(name));
  return ALL.filter((name) => granted.includes(name) || kept.includes(name));
}

/** "They may print, but not copy or edit": the parts that forbid, with what is listed after them, and the others. */
function partsOf(text: string): { barring: string[]; allowing: string[] } {
  const barring: string[] = [];
  const allowing: string[] = [];
  // A ban carries over commas until a part grants something, and ends with the sentence or at
  // "but". In "not print, copy, they may comment" the second part is barred too, the third is
  // allowed. "Anything but print" isn't cut, so that its "but" can mark the ban.
  for (const sentence of text.split(/[.;]\s|(?<!\b(?:any|every)thing )\bbut\b/)) {
    let isBarring = false;
    for (const part of sentence.split(/,\s/)) {
      const saysNo = BARRED.test(part) || wordsOf(part).some(({ meaning }) => NO.includes(meaning));
      isBarring = saysNo || (isBarring && !GRANTED.test(part));
      (isBarring ? barring : allowing).push(part);
    }
  }
  return { barring, allowing };
}

/** Boxes of a medium stamp on the page, from its upper left corner. */
const COLUMNS = [
  [24, /\bleft\b/i],
  [451, /\bright\b/i],
  [238, /\btop\b|\bbottom\b|\bcent(?:er|re)|\bmiddle\b|\bhead|\bfoot/i],
] as const;
const ROWS = [
  [24, /\btop\b|\bupper\b|\bhead/i],
  [732, /\bbottom\b|\blower\b|\bfoot|\bcorner\b/i],
  [378, /\bcent(?:er|re)|\bmiddle\b|\bleft\b|\bright\b/i],
] as const;

function readWatermark(text: string, standing: Values = {}): Values {
  const x = COLUMNS.find(([, says]) => says.test(text))?.[0];
  const y = ROWS.find(([, says]) => says.test(text))?.[0];
  const hasBox = x !== undefined && y !== undefined;
  // "Bottom right" gives the box 451,732,571,768; "upper" alone fits no column and gives none.
  // Percentages are cut out before the pages are read, so that the 50 of "50%" can't pass for a
  // page.
  return {
    ...(hasBox && { boundingBox: [x, y, x + 120, y + 36].join(',') }),
    ...only('opacity', opacityIn(text, Number(standing['opacity'] ?? 1))),
    ...choose('contentDepth', text, [
      ['below_existing', /\bbehind\b|\bbelow\b|\bunder(?:neath)?\b|\bbackground\b/i],
      ['above_existing', /\bin front\b|\babove\b|\bon top of (?:the )?(?:text|content)|\bover the (?:text|content)/i],
    ]),
    ...only('pageIndices', pagesIn(text.replace(/\d+ ?%/g, '')).join(',')),
  };
}

function opacityIn(text: string, before: number): string | undefined {
  const percent = /(\d{1,3}) ?(?:%|percent)/i.exec(text)?.[1];
  // "90% transparent" becomes 0.1: the share is turned round, and `toFixed` removes the float tail
  // of 1 - 0.9. Figures such as 150% count as 100. "0%" survives `only`, because the text "0" is
  // truthy.
  if (percent !== undefined) {
    const part = Math.min(100, Number(percent)) / 100;
    return String(/%? *transparen/i.test(text) ? Number((1 - part).toFixed(2)) : part);
  }
  // Comparisons go before the plain words, since "fainter" would also match "faint" and set 0.25.
  // They build on what stands: 1 becomes 0.5, and doubling 0.6 stops at 1.
  if (/\b(?:less (?:visible|strong|intense)|weaker|fainter|paler)/i.test(text)) return String(before / 2);
  if (/\b(?:more (?:visible|intense)|stronger|darker|bolder)/i.test(text)) return String(Math.min(1, before * 2));
  if (/\b(?:faint|pale|barely|subtle|light)/i.test(text)) return '0.25';
  return /\bhalf\b|\btransparen|\btranslucent|\bsee[- ]through/i.test(text) ? '0.5' : undefined;
}

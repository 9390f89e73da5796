import { secretIn } from '../reading/names';
import { pagesIn } from '../reading/pages';
import { quotesIn } from '../reading/quotes';
import { choose, only } from './step-row';
import type { StepRow, Values } from './step-row';

const PASSWORD = [
  'password',
  'passwort',
  'passcode',
  'passphrase',
  'pw',
  'pin',
  'code',
  'key',
  'protect',
  'lock',
  'encrypt',
  'type',
  'enter',
];

/** What a document can allow, with the words that speak of it. */
const PERMISSIONS: readonly (readonly [names: readonly string[], says: RegExp])[] = [
  [['print', 'print-hq'], /print|\bonly (?:be )?(?:read|view|look)/i],
  [['copy'], /\bcop(?:y|ied|ies)|\bextract|\bonly (?:be )?(?:read|view|look)/i],
  [
    ['modify', 'annotate', 'form', 'assemble'],
    /\bchang|edit|\bmodif|\balter|\btamper|\bread[- ]only|\bonly (?:be )?(?:read|view|look)/i,
  ],
  [['annotate'], /\bcomment|\bannotat/i],
  [['form'], /\bfill/i],
];

const BARRED =
  /\b(?:(?:any|every)thing (?:except|but)|kept from|keep [^.,]* from|nobody|no[- ]?one|no|not|never|without|prevent|forbid|disallow|prohibit|disable|block|stop|avoid|restrict|off|against|un(?:edit|print)able|lock\w* for|only (?:i|we|me|with)\b|read[- ]only|only (?:be )?(?:read|view|look)|(?:do|does|ca|wo|should|must|is|are|need|could)n['’]?t|cannot)\b/i;

export const PROTECT_ROWS: readonly StepRow[] = [
  {
    id: 'protect-pdf',
    title: 'Protect',
    does: 'locks the documents with a password',
    called: ['password', 'lock'],
    topic: 'password',
    mentions: ['^password', '^first password', 'with|using|by password', 'password #|@|""'],
    says: [
      'lock',
      'locked',
      'password lock|locked',
      'be|get|make|keep|want|come|stay * locked',
      'add|want|use|change|make * password',
      'nobody|people|they * not|cannot|only copy|print|change|open',
      'nobody|forbid * copy|print|change|open',
      'not|cannot be copy|print|change',
      'not * allow * copy|print|change',
      'make|replace off * copy|print|change',
      'print|copy|change * cannot|not possible|allow',
      'lock for copy|print|change',
      'only|just allow copy|print|change',
      'allow only|just copy|print|change',
      'allow * fill',
      'allow * copy|print|change * only',
      'not copy|print|change',
      'nobody|people|they|forbid|not * copy text',
      'should|must|want ask * password|code|pin|""',
      'only|just i|me|we * copy|print|change|open',
      'against * copy|print|change',
      'read only',
      'uneditable|unprintable',
      'nobody * password * open|read',
      'nobody|cannot|not * open|read|make|come without * password',
      'nobody|cannot|not * without * password',
      'copy|print|change only|just with password',
      'open * type|enter',
      'be impossible * copy|print|change',
      'copy|print|change * forbid',
      'not let * copy|print|change',
      'without * password * nobody|not|cannot',
      'different|new password',
      'anything|everything except|but copy|print|change',
      'only * read',
      'only * password * open|read',
    ],
    read: readProtection,
  },
  {
    id: 'unprotect-pdf',
    title: 'Unlock',
    does: 'takes the password off',
    called: ['unlock'],
    topic: 'password',
    mentions: ['password is'],
    says: [
      'unlock',
      'remove * password|lock|forbid',
      'remove * password #|@|""',
      'make rid * password|lock',
      'make|take * password|lock * off|out|away',
      'make|take off|away * password|lock',
      'open without * password',
      'want|make * without password',
      'allow * copy|print|change again',
      'not ask * password',
    ],
    complaints: [
      'are|is|came|were|theyre locked',
      'are|is|came|were|theyre password locked',
      'have|has|got locked',
      'has|have|got|there|theres|came|come * password',
      'not want|remember type|enter',
      'password * gone|off|away',
      'want * gone|off|away * password',
      'ask for password',
      'locked document',
      'password locked document',
      'not|cannot remember|know * password',
      'i|we cannot open',
      'skip|lose|lost * password',
    ],
    read: (text) => only('password', secretIn(text, PASSWORD) ?? quotesIn(text)[0]),
  },
  {
    id: 'watermark-pdf',
    title: 'Add watermark',
    does: 'puts an image on the pages',
    called: ['watermark'],
    topic: 'pages',
    says: [
      'watermark',
      'company name * page',
      'mark * draft|confidential|copy|paid|final|sample|""',
      'add * company|companys * page',
      'small|big watermark',
      'add|write|print * draft|confidential|paid|sample|urgent|void|approved|"" * page|document|across|diagonally',
      'add * picture * page|document',
      'confidential watermark',
    ],
    read: readWatermark,
  },
];

function readProtection(text: string): Values {
  // "Elm-1 for opening and Oak-2 for changing."
  const parts = text.split(/[.;,]\s|\band\b/);
  const [owners, users] = [true, false].map((isOwners) =>
    secretIn(parts.filter((part) => /\bowner|chang|edit/i.test(part) === isOwners).join('. '), PASSWORD),
  );
  if (owners && users) return { userPassword: users, ownerPassword: owners };
  const password = secretIn(text, PASSWORD) ?? quotesIn(text)[0];
  const { barring, others } = partsOf(text);
  const granted = permissionsIn(
    others.filter((part) => /\b(?:allow|permit|may\b|can\b|able\b|let\b)/i.test(part)).join(' '),
  );
  const barred = permissionsIn(barring.join(' '));
  if (barred.length > 0) {
    const allowed = ALL.filter((name) => granted.includes(name) || !barred.includes(name));
    // An empty list would allow everything; alone, this one allows nothing.
    return { ...only('ownerPassword', password), permissions: allowed.join(',') || 'print-hq' };
  }
  if (granted.length > 0) return { ...only('ownerPassword', password), permissions: granted.join(',') };
  // The password to open with is all that a plain "lock them" asks for, so nothing else stays restricted.
  const isOwners = /\bowner/i.test(text);
  return { ...only(isOwners ? 'ownerPassword' : 'userPassword', password), permissions: '' };
}

const ALL = ['print', 'modify', 'copy', 'annotate', 'form', 'assemble', 'print-hq'];

const permissionsIn = (text: string): string[] =>
  PERMISSIONS.flatMap(([names, says]) => (says.test(text) ? names : []));

/** "They may print, but not copy or edit": the parts that forbid, with what is listed after them, and the others. */
function partsOf(text: string): { barring: string[]; others: string[] } {
  const barring: string[] = [];
  const others: string[] = [];
  for (const sentence of text.split(/[.;]\s|\bbut\b/)) {
    let isBarring = false;
    for (const part of sentence.split(/,\s/)) {
      const isListed: boolean = isBarring && !/\b(?:may|can|allow\w*|fine|ok(?:ay)?|yes)\b/i.test(part);
      isBarring = BARRED.test(part) || isListed;
      (isBarring ? barring : others).push(part);
    }
  }
  return { barring, others };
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

function readWatermark(text: string): Values {
  const x = COLUMNS.find(([, says]) => says.test(text))?.[0];
  const y = ROWS.find(([, says]) => says.test(text))?.[0];
  const hasBox = x !== undefined && y !== undefined;
  return {
    ...(hasBox && { boundingBox: [x, y, x + 120, y + 36].join(',') }),
    ...only('opacity', opacityIn(text)),
    ...choose('contentDepth', text, [
      ['below_existing', /\bbehind\b|\bbelow\b|\bunder(?:neath)?\b|\bbackground\b/i],
      ['above_existing', /\bin front\b|\babove\b|\bon top of (?:the )?(?:text|content)|\bover the (?:text|content)/i],
    ]),
    ...only('pageIndices', pagesIn(text.replace(/\d+ ?%/g, '')).join(',')),
  };
}

function opacityIn(text: string): string | undefined {
  const percent = /(\d{1,3}) ?(?:%|percent)/i.exec(text)?.[1];
  if (percent !== undefined) {
    const part = Math.min(100, Number(percent)) / 100;
    return String(/%? *transparen/i.test(text) ? Number((1 - part).toFixed(2)) : part);
  }
  if (/\b(?:faint|pale|barely|subtle|light)/i.test(text)) return '0.25';
  return /\bhalf\b|\btransparen|\btranslucent|\bsee[- ]through/i.test(text) ? '0.5' : undefined;
}

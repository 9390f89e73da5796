import { listAfter, nameAfter, nameBefore } from '../reading/names';
import { pageGroupsIn, pagesIn } from '../reading/pages';
import { choose, only } from './step-row';
import type { StepRow, Values } from './step-row';

const ANGLES: readonly (readonly [string, RegExp])[] = [
  // Pages that lie to one side go back to the other.
  ['90', /\b(?:are|is|were|came|got) (?:\w+ )?(?:\w+ )?to the left\b|\bleft side\b/i],
  ['270', /\b(?:are|is|were|came|got) (?:\w+ )?(?:\w+ )?to the right\b|\bright side\b/i],
  ['180', /\b180\b|upside|\bon (?:its|their) heads?\b|\ba?round\b|\bhalf a turn|\bflip/i],
  ['90', /\b270\b.*(?:counter|anti|left)/i],
  ['270', /-90\b|\b270\b|\bleft\b|\bother way\b|\bcounter|\banti-?clock/i],
  ['90', /\b90\b|\bright\b|\bclockwise|\bquarter/i],
];

export const ORGANIZE_ROWS: readonly StepRow[] = [
  {
    id: 'rotate-pdf',
    title: 'Rotate',
    does: 'turns the pages',
    called: ['rotate', 'angle'],
    topic: 'pages',
    says: [
      'rotate',
      'make * left|right|around|round|upright|degrees|90|180|270',
      'right way up|round|around',
      'upright',
      'landscape|portrait',
      'orientation',
      '90|180|270 degrees',
    ],
    complaints: ['upside down', 'sideways', 'wrong way|direction', 'on * side|head', 'lying * side', 'head down'],
    key: 'page_index',
    read: (text) => {
      const isOnSome =
        /\bp(?:ages?|gs?) (?:\d|one|two|three)|\b(?:first|second|third|cover) (?:page|sheet)|\bcover\b/i.test(text);
      const pages = isOnSome ? pagesIn(text.replace(/\b(?:90|180|270)\b/g, '')) : [];
      return { ...choose('amount', text, ANGLES), ...only('page_index', pages.join(',')) };
    },
  },
  {
    id: 'delete-pages',
    title: 'Delete pages',
    does: 'leaves out the pages that you name',
    called: ['page removal|deletion'],
    complaints: ['page * not|cannot necessary|needed|required'],
    list: 'pageIndices',
    topic: 'pages',
    says: [
      'remove|skip * page|cover',
      'make rid * page|cover',
      'take|leave|throw|kick|cut * page|cover * out|off|away',
      'take|leave|throw|kick|cut out|off|away * page|cover',
      'not|without * page|cover',
      'but|except page|cover',
      'page|cover * must|should|has go',
    ],
    read: (text) => {
      // "Everything after page 3" depends on how many there are.
      const isOpen = /\b(?:after|before|beyond|past) (?:the )?(?:page|first|second|third)\b|\bpage \d+ on/i.test(text);
      return only('pageIndices', isOpen ? undefined : pagesIn(text).join(','));
    },
  },
  {
    id: 'split-pdf',
    title: 'Split',
    does: 'makes several files of each document',
    called: ['split'],
    topic: 'pages',
    mentions: [
      'add|hand|send me * page|cover',
      'want * only|just * page|cover',
      'want only|just * page|cover',
      '^only|just * page|cover',
    ],
    says: [
      'split',
      'separate document|page',
      '^separate',
      'break|pull|take * apart|up',
      'document|pdf for|per each|every|page|chapter',
      'page #|1 * be|as|in|into|become one|another|separate|own document',
      'extract|keep|pull * page|cover',
      'remove * page except|but page',
      'remove document except|but page',
      'leave only|just * page',
      'save|keep * separate',
      'make|create * two|three|four|several|multiple document',
      'keep only|just * page|cover',
      'remove * into parts|pieces|files|halves',
      'into * parts|pieces|halves',
      'break into',
      'pull|take * page * into|as',
    ],
    read: (text) => {
      const groups = pageGroupsIn(text);
      // "After page 3" and "every 2 pages" depend on how many there are.
      if (groups.length === 0 || /\bafter\b|\b(?:each|every|per) (?:\w+ )?pages?\b(?! (?:except|but))/i.test(text))
        return { pageIndices: '' };
      const isOneFile =
        /\b(?:extract|keep|only|just|leave|except|but)\b/i.test(text) && !/\bseparate|\bown\b/i.test(text);
      const files = isOneFile ? [groups.flat()] : groups;
      return { pageIndices: files.map((pages) => pages.join(',')).join('|') };
    },
  },
  {
    id: 'merge-pdfs',
    title: 'Merge',
    does: 'joins everything into one document',
    called: ['merge'],
    says: [
      'merge',
      'add|bring|glue|stick|tape|make|clip|bind * together',
      'into|as|in|to one|single|1 * document',
      'one|single|1 (big|long|combined|search|small|complete|proper) document',
      'want|make|be|become|just|only one|single|1 document',
      'one|single|1 document instead',
      '^one|single|1 document$',
      '^as|into|in one$',
      'be|become one$',
    ],
    read: (text) =>
      choose('mergeOrder', text, [
        ['desc', /\bz ?(?:to|-|→|–) ?a\b|\breverse|\bbackward|\bdescending/i],
        ['natural', /\bnumber|\bnumeric|\bnatural/i],
        ['asc', /\ba ?(?:to|-|→|–) ?z\b|\balphabet|\bascending|\bby (?:file ?)?name/i],
      ]),
  },
  {
    id: 'set-pdf-properties',
    title: 'Set properties',
    does: 'writes title, author, subject and keywords into the file',
    called: ['properties', 'metadata', 'keyword'],
    says: ['author', 'document title', 'add|change * title|subject', 'title|subject is|to|as|be|:', 'title|subject ""'],
    read: readProperties,
  },
];

function readProperties(text: string): Values {
  return {
    ...only('title', nameAfter(text, /\btitled?\b/i) ?? nameBefore(text, 'title')),
    ...only('author', nameAfter(text, /\b(?:author|written by)\b/i) ?? nameBefore(text, 'author')),
    ...only('subject', nameAfter(text, /\bsubject\b/i) ?? nameBefore(text, 'subject')),
    ...only('keywords', listAfter(text, /\b(?:keywords?|tags?|tagged)\b/i)),
  };
}

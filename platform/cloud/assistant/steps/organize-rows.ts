/*
 * Describes the steps that work on whole pages and documents: turning, deleting, splitting,
 * merging and setting properties. Each `read` turns a person's words into settings, all of them
 * text. Page settings are joined from the numbers that the page readers find, counted from 0.
 * Turning and merging also look at the settings that the step has, since "the other way" means
 * something only against those.
 */
import { splitExceptions } from '../reading/exceptions';
import { listAfter, nameAfter, nameBefore } from '../reading/names';
import { pageGroupsIn, pagesIn } from '../reading/pages';
import { choose, only } from './step-row';
import type { StepRow, Values } from './step-row';

/**
 * The amounts count clockwise, so "270 counterclockwise" is 90 and "-90" is 270. Several patterns
 * can fit one text: "270 counterclockwise" also fits the broader entry for 270, which is why the
 * narrower one has its own line ahead of it.
 */
const ANGLES: readonly (readonly [string, RegExp])[] = [
  // Pages that lie to the left are turned to the right, and the other way round.
  ['90', /\b(?:are|is|were|came|got|too far) (?:\w+ ){0,3}(?:to|on) the left\b|\bleft side\b/i],
  ['270', /\b(?:are|is|were|came|got|too far) (?:\w+ ){0,3}(?:to|on) the right\b|\bright side\b/i],
  [
    '180',
    /\b180\b|upside|\bon (?:its|their) heads?\b|\bheads? (?:is |are )?down\b|\ba?round\b|\bhalf a turn|\bflip|\bwrong way/i,
  ],
  ['90', /\b270\b.*(?:counter|anti|left)/i],
  ['270', /-90\b|\b270\b|\bleft\b|\bother (?:way|direction|side)\b|\bcounter|\banti-?clock/i],
  ['90', /\b90\b|\bright\b|\bclockwise|\bquarter/i],
];

/**
 * 180 is left out, as half a turn is its own opposite.
 */
const OPPOSITE: Readonly<Record<string, string>> = { 90: '270', 270: '90' };

/**
 * For rows with the topic "pages", `valuesOf` cuts off pages to be left alone before it calls
 * `read`, but not for delete-pages and split-pdf. Those two get the whole text and have to deal
 * with "except" themselves.
 */
export const ORGANIZE_ROWS: readonly StepRow[] = [
  {
    id: 'rotate-pdf',
    title: 'Rotate',
    does: 'turns the pages',
    called: 'rotate; angle; turn',
    mentions: 'rotate; angle',
    topic: 'pages',
    says: `
      rotate; rotate * left|right; turn * left|right|around|round|upright|degrees|90|180|270; half|quarter turn;
      turn * way; right way up|round|around; upright; landscape|portrait; orientation; 90|180|270 degrees`,
    complaints: 'upside down; sideways; wrong way|direction; on * side|head; lying * side; head down',
    key: 'page_index',
    read: (text, standing = {}) => {
      // Angles go first, so that "turn page 3 by 90" names only page 3, which is index 2.
      const pages = pagesIn(text.replace(/\b(?:90|180|270)\b/g, ''));
      // "The other way" is the opposite of the angle that the step has.
      const other = /\bother (?:way|direction|side)\b/i.test(text) && OPPOSITE[standing['amount'] ?? ''];
      // With 270 standing, "the other way" gives 90. Without an angle that has an opposite, the
      // patterns decide, and they know "other way" too.
      const angle = other ? { amount: other } : choose('amount', text, ANGLES);
      return { ...angle, ...only('page_index', pages.join(',')) };
    },
  },
  {
    id: 'delete-pages',
    title: 'Delete pages',
    does: 'leaves out the pages that you name',
    called: 'page removal|deletion',
    complaints: 'page * not|cannot necessary|needed|required; page|cover * junk|rubbish|garbage|useless|advert',
    list: 'pageIndices',
    topic: 'pages',
    says: `
      remove|skip * page|cover; ^only|just remove|skip * page|cover; remove # instead;
      remove * first|second|third page; make rid * page|cover; take|leave|throw|kick * page|cover * out|off|away;
      take|leave|throw|kick out|off|away * page|cover; without * page|cover; not want|add|keep|include * page|cover;
      ^but|except * page|cover; page|cover * must|should|has|can|may go; page|cover * remove$`,
    read: (text) => {
      // "Everything after page 3" depends on how many there are.
      const isOpen =
        /\b(?:after|before|beyond|past) (?:the )?(?:page|first|second|third)\b|\bpages? \d+ (?:on|to the (?:end|last)|and (?:up|after|following)\b)/i.test(
          text,
        );
      // Without this split, a page named as an exception would be deleted with the rest.
      const { wanted, kept } = splitExceptions(text);
      // "Pages 2 to 5, except 3."
      const own = pagesIn(wanted).filter((page) => !pageGroupsIn(kept).flat().includes(page));
      // "Pages 2 to 5, except 3" leaves "1,3,4". If nothing remains of the wanted pages, as when
      // only the exception names one, the pages of the whole text count.
      return only('pageIndices', isOpen ? undefined : (own.length > 0 ? own : pagesIn(text)).join(','));
    },
  },
  {
    id: 'split-pdf',
    title: 'Split',
    does: 'makes several files of each document',
    called: 'split',
    topic: 'pages',
    mentions: `
      add|hand|send me * page|cover; want * only|just * page|cover; ^only|just * page|cover; ^page|cover * only$`,
    says: `
      split; separate document|page; ^separate; break|pull|take * apart|up;
      document|pdf for|per each|every|page|chapter; page #|1 * be|as|in|into|become one|another|separate|own document;
      extract|keep|pull * page|cover; remove * page except|but; cut * up|apart; page|cover * own|separate;
      only|just * page * matter|count|necessary|interesting; remove document except|but page; leave only|just * page;
      make|create * two|three|four|several|multiple|# document; ^want # document$; cut|break * into; ^cut$;
      into * parts|pieces|halves; into|as single page; ^single page$; first|last page * into|in|as one document;
      one|1 document each; page #|1 # to|into|in|as one document; #|1 # in|into one document;
      pull|take * page * into|as; pull|take * page * out * into|as`,
    read: (text) => {
      // Each group is to become a file of its own, unless the words below ask for a single one.
      const groups = pageGroupsIn(text);
      // "After page 3" and "every 2 pages" depend on how many there are.
      if (groups.length === 0 || /\bafter\b|\b(?:each|every|per) (?:\w+ )?pages?\b(?! (?:except|but))/i.test(text))
        return { pageIndices: '' };
      // "Extract pages 1 and 3" means one file, and so does "as a separate file", which the
      // lookbehind lets pass. "Into separate files" or "its own file" keeps the groups apart.
      const isOneFile =
        /\b(?:extract|keep|only|just|leave|except|but|an? (?:new|separate))\b/i.test(text) &&
        !/(?<!\ba )\bseparate|\bown\b/i.test(text);
      const files = isOneFile ? [groups.flat()] : groups;
      // Commas part the pages of a file, bars the files: [0, 1, 2] and [3, 4] give "0,1,2|3,4", or
      // "0,1,2,3,4" as one file.
      return { pageIndices: files.map((pages) => pages.join(',')).join('|') };
    },
  },
  {
    id: 'merge-pdfs',
    title: 'Merge',
    does: 'joins everything into one document',
    called: 'merge',
    says: `
      merge; add|bring|glue|stick|tape|staple|lump|pull|make|clip|bind|belong|go * together;
      into|as|in|to one|single|1 * document|piece;
      one|single|1 (big|long|combined|searchable|small|complete|proper) document;
      want|make|create|be|become|just|only one|single|1 document; ^one|single|1 document$;
      ^one|single|1 document would; want|make|create one single document; ^one|single|1 document * last;
      ^as|into|in one|1$; add|want|make|create|convert|keep in|into one|1$; add behind other; be|become one$;
      picture book|album`,
    // "The other way" turns "desc" into "asc", and any other order, or none, into "desc". In the
    // pattern for "natural", `\1` wants the same word before both numbers; "page" and "step" are
    // barred, as their numbers don't speak of files. `\p{L}` needs the u flag.
    read: (text, standing = {}) =>
      choose('mergeOrder', text, [
        [standing['mergeOrder'] === 'desc' ? 'asc' : 'desc', /\bother (?:way|order|direction)\b/i],
        [
          'desc',
          /\bz ?(?:to|-|→|–) ?a\b|\breverse|\bbackward|\bdescending|\blast to first|\b(?:newest|latest|recent)\b.*\b(?:first|top|front|start|beginning)\b|\bto (?:the )?oldest/i,
        ],
        // "Chapter 1, chapter 2" and "file 10 after file 9" ask for the order of the numbers.
        [
          'natural',
          /\bnumber|\bnumeric|\bnatural|\b(?:comes?|be|go) (?:after|before) \d|\bafter \d[^.]*\bcome|\b(?!(?:page|step)s?\b)(\p{L}+) ?\d+\b.*\b\1 ?\d+/iu,
        ],
        [
          'asc',
          /\ba ?(?:to|-|→|–) ?z\b|\balphabet|\bascending|\bby (?:file ?)?name|\b(?:oldest|earliest)\b.*\b(?:first|top|front|start|beginning)\b|\bto (?:the )?newest/i,
        ],
      ]),
  },
  {
    id: 'set-pdf-properties',
    title: 'Set properties',
    does: 'writes title, author, subject and keywords into the file',
    called: 'properties; metadata; keyword',
    says: 'author; document title; add|change|write * title|subject; title|subject is|to|as|be|:; title|subject ""',
    read: readProperties,
  },
];

function readProperties(text: string): Values {
  // Tries the places from the surest to the loosest, and goes on only when one finds nothing.
  // `says` is put into a pattern, so its alternatives need the group around them: otherwise the
  // `\b` would bind only to the outer ones. The lazy part skips "of all files" and stops before
  // "should".
  const named = (key: string, says: string): Values =>
    // "The title of all files should be …"
    only(
      key,
      nameBefore(text, key) ??
        nameAfter(text, new RegExp(`\\b(?:${says})\\b(?: of [^.,]*?(?= (?:should|is|to|must)\\b))?`, 'i')) ??
        // "The author is wrong, it should be …"
        (text.includes(key) ? nameAfter(text, /\bshould (?:be|say|read)\b/i) : undefined),
    );
  // Every property is sought in the whole text, so one sentence can set several. Keywords are read
  // as a list, the others as a single name.
  return {
    ...named('title', 'titled?'),
    ...named('author', 'author|written by'),
    ...named('subject', 'subject'),
    ...only('keywords', listAfter(text, /\b(?:keywords?|tags?|tagged)\b/i)),
  };
}

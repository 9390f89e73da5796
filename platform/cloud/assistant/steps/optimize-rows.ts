/*
 * Describes the steps that flatten, compress and recognise text, with the phrases for each.
 * Compressing reads a profile from the text, and a wish for milder compression is answered
 * relative to the profile that the step already has. Text recognition reads a language; flattening
 * has no settings to read.
 */
import { choose, only, withoutRejected } from './step-row';
import type { StepRow } from './step-row';

/**
 * The g flag is what `matchAll` needs, which works on a copy. Calling `test` or `exec` on this
 * shared pattern would leave its `lastIndex` moved for the next caller.
 */
export const LANGUAGES =
  /\b(english|german|french|spanish|italian|portuguese|brazilian|dutch|finnish|swedish|danish|norwegian)\b/gi;

/** From the smallest files to the best pictures. */
const PROFILES = ['minimal-file-size', 'web', 'print'];
/** "Less compression", "compress a bit less", "don't squeeze them so much"; "less space" wants more of it. */
const MILDER =
  /\b(?:less|milder|gentler|weaker|lighter|lower|not (?:so|too|as) (?:much|strong|hard|heavy|aggressive)) (?:\w+ )?(?:compress|optimi|shrink|squeez|reduc)|\b(?:compress|optimi[sz]|shrink|squeez|reduc)\w*(?: (?!space|size|storage|room)\w+){0,3} (?:less(?! (?:space|storage|room|disk|than))|milder|gentl\w+|(?:so|too|that) (?:much|strong\w*|hard|heav\w+|aggressive\w*)|a (?:little|bit)(?! (?:more|further|harder))|slightly)\b|^\W*(?:no,? )?(?:less|milder|gentler|too (?:much|strong)|not (?:so|that|too) (?:strong|much|hard))\W*$/i;

export const OPTIMIZE_ROWS: readonly StepRow[] = [
  {
    id: 'flatten-pdf',
    title: 'Flatten',
    does: 'fixes form fields and comments in the page',
    called: 'flatten; flattening',
    says: `
      fields|answers|annotations|comments|forms * permanent|fixed|frozen|final;
      fields|answers|annotations|comments into page; freeze;
      fix|bake|burn * fields|answers|annotations|comments|forms;
      not|nobody|cannot|forbid * change * answers|fields|forms;
      people|they not|cannot * change * answers|fields|forms; not|nobody|cannot|forbid * fill;
      forms|fields * not|cannot * change|fill; remove * fields; lock * fields|answers|forms;
      fields|answers|annotations|comments|forms|notes * part * page; forms|fields|answers * uneditable;
      fill * stuck|permanent|part|fixed; fields|answers|entries|forms * stay|remain|keep`,
    complaints: 'people change answers|fields|forms',
  },
  {
    id: 'optimize-pdf',
    title: 'Compress',
    does: 'makes the files smaller',
    called: 'optimize; compression',
    usual: { profile: 'minimal-file-size' },
    says: `
      shrink; small; file size; make * light; less big; remove * size; less|save space|storage|room|disk;
      optimize for web|print; print ready|shop; ready * print; tidy * for * print; fit * mail;
      load|open faster|quicker|quick|fast; faster|quicker|quick|fast load|open;
      best|high|full|good|better quality|resolution`,
    complaints: `
      too|to|so|as big; ^big$; ^size$; forever|long|ages|slow * send|load|open|upload|download;
      send|load|open|upload|download * forever|ages|slow; eat|fill|fills|full * disk|storage|space; too small;
      lose * quality; not so small; look|quality bad|terrible|awful|poor|worse; kb|mb|megabytes|gb|gigabytes;
      big * mail|send|upload; too much * space|storage|room|mail|server|portal; size limit`,
    // `standing` holds the settings that the step has now; without them the step counts as new.
    read: (text, standing = {}) => {
      // Has to come before the choice below: "compress them less" also contains "compress", which
      // there speaks for the smallest files.
      if (MILDER.test(text)) {
        // A new step that shall compress mildly gets the second strongest profile.
        const place = standing['profile'] === undefined ? 0 : PROFILES.indexOf(standing['profile']);
        // One place further towards the best pictures: "web" becomes "print", and "print" stays,
        // since `Math.min` holds the index at the end of the list. A step without a profile starts
        // from place 0 and gets "web".
        return { profile: PROFILES[Math.min(place + 1, PROFILES.length - 1)] ?? '' };
      }
      // The patterns overlap: "too small" fits the one for "print" and, by "small", the one for
      // "minimal-file-size" too. Check a new word against the other patterns as well. A figure
      // such as "5 MB" speaks for the smallest files.
      return choose('profile', text, [
        ['mixed-raster-content', /\bmixed raster|\bmrc\b/i],
        [
          'print',
          /\bquality\b[^.,]*\b(?:good|high|stay|same|bad|terrible|awful|poor|worse)\b|\btoo small|\bnot so small|\blooks? (?:bad|awful|terrible|good|nice|sharp|ok)|\b(?:for|to) (?:the )?(?:print|printing|printer|print shop)\b|\bprint[- ](?:profile|quality|ready)|\b(?:full|good|best|better|high|los(?:e|ing)(?: any)?|keep\w* (?:the )?) ?(?:resolution|quality)/i,
        ],
        ['web', /\bweb\b|\bwebsite|\bhomepage|\bonline|\bbrowser|\bfaste?r?\b/i],
        ['archive', /\barchive (?:profile|quality)/i],
        [
          'minimal-file-size',
          /\bsmall|\btiny|\blight|\bshr[iu]nk|\bcompress|\bsque|\breduc|\bminimi|\bslim|\bbig\b|\blarge|\bhuge|\bheavy|\bsize|\bspace|\bstorage|\d ?[mk]b\b|\bmail/i,
        ],
      ]);
    },
  },
  {
    id: 'ocr-pdf',
    title: 'Make searchable',
    does: 'makes the text searchable',
    called: 'ocr; text|character recognition',
    says: `
      searchable; ^search$; can|able|want|let|possible|for|by search; search * work|possible|function; select text;
      text out|from|off; cannot mark * text; selectable|copyable; recognise|recognize; copy text;
      machine|computer|screen read; screen reader; blind; accessible; digitise|digitize; text layer; ctrl f;
      real|actual|selectable text`,
    complaints: 'i|we|you cannot search|select|copy; cannot search|select; not search|searchable; ^just|only picture',
    read: (text) => {
      // The last language named counts: of "English, no, German" it is "german". Without any,
      // `at(-1)` is undefined and the chain ends there.
      const named = [...withoutRejected(text).matchAll(LANGUAGES)].at(-1)?.[0].toLowerCase();
      // Brazil goes first because "Brazilian Portuguese" names two languages, of which the last
      // would give "portuguese". This also catches "Brazil", which the list of languages lacks.
      return only('language', /\bbrazil/i.test(text) ? 'brazilian' : named);
    },
  },
];

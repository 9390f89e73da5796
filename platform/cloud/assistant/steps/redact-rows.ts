/*
 * Lists three steps around blacking out: the redaction itself and two searches, one for kinds of
 * personal data and one for given words. Each search reads its own list from the text, while the
 * redaction row has phrases but reads no settings.
 */
import { personalDataIn } from '../reading/personal-data';
import { termsIn } from '../reading/terms';
import { only } from './step-row';
import type { StepRow } from './step-row';

/**
 * Pasted into the phrases below as one word with alternatives, so it has to stay free of spaces
 * and semicolons, which separate words and phrases there.
 */
const PERSONAL =
  'personal|contact|names|surname|account|phone|telephone|mail|address|addresses|credit|bank|iban|ssn|social|passport|birth|birthdays|identity|identities';

export const REDACT_ROWS: readonly StepRow[] = [
  {
    id: 'redact-pdf',
    title: 'Redact',
    does: 'blacks out what was found, for good',
    called: 'redact; black bars|boxes; blacking',
    says: `
      redact; black|blank|white|cross|paint|blot|scratch|tape * out|over; cover * up; cover * ${PERSONAL}; remove * @;
      remove ""; remove name ""|@; remove * name; take out * name; cover text|""; remove|forbid|skip * ${PERSONAL};
      make rid * ${PERSONAL}; take|leave|cut * ${PERSONAL} * out|off|away; take|leave|cut out|off|away * ${PERSONAL};
      not|nobody|cannot * read|show|contain * ${PERSONAL}; not|without ${PERSONAL}; name|text * not appear|read|show;
      nobody * read text; text * disappear; ${PERSONAL} * not|cannot|nobody * read|show;
      ${PERSONAL} * must|should|has|have|want go|disappear; ${PERSONAL} * gone|out|away;
      ""|@ must|should|has|have go|disappear; remove * text|mentions|occurrences|references;
      take|leave out|off|away * text|mentions|occurrences|references; make * anonymous; gdpr;
      remove * everywhere|anywhere`,
  },
  {
    id: 'extract-pii',
    title: '',
    does: 'finds the personal information',
    called: 'find|search|detect personal',
    says: 'search|detect|locate * personal',
    list: 'piiTypes',
    // `list` and the name given to `only` have to agree, as one names the setting that grows and
    // the other fills it.
    read: (text) => only('piiTypes', personalDataIn(text)),
  },
  {
    id: 'extract-text-bounding-boxes',
    title: '',
    does: 'finds the words to black out',
    called: 'search text redact',
    says: 'search text * redact',
    list: 'texts',
    read: (text) => only('texts', termsIn(text)),
  },
];

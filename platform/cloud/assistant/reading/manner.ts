/** How a message is put, where a few words decide: each of these is one question about its text. */
type Test = (text: string) => boolean;
const says =
  (words: RegExp): Test =>
  (text) =>
    words.test(text);

/** "Before anything else", "before the merging" */
export const comesFirst = says(
  /^\W*first\b(?! (?:\w+ )?pages?\b)|\bfirst(?=\s*(?:[,.;!]|$|and\b|then\b))|\bbefore (?:that\b|(?:(?:the|you|we|they(?: are)?) )?(?:merg|join|combin|bind|shrink|compress|convert|lock)\w*)|\b(?:very (?:start|first|beginning)|(?:before|ahead of) (?:\w+ ){0,2}(?:all|anything|everything|the others?))\b/i,
);

/** "There are Italian letters as well", beside a step that takes one language. */
export const wantsMore = says(/^\W*(?:and |please )?add\b|\b(?:too|also|as well|forgot\w*|still|not (?:just|only))\b/i);

/** "Page 3, I said", "it has moved to page 5" */
export const corrects = says(/\bi (?:said|meant|told you)\b|\bmoved to\b/i);

/** "One file per customer" joins those of each, which nobody can tell apart; "one per day" joins all that there is by then. */
export const namesGroups = says(
  /\b(?:one|1|own) (?:pdf|file|document) (?:per|for (?:each|every))\b(?! (?:day|night|shift|week|month|quarter|year)\b)/i,
);

/** "The rules must be a PDF", "my letter as a PDF": hardly one already. */
export const wantsPdf = says(
  /(?<!\b(?:is|are|have|has|got|came|comes?|sent) (?:\w+ ){0,4})\b(?:as|into|be|become) (?:an? )?pdf\b(?!\/)|\b(?:want|make)\b[^.;!?]* an? pdf\b(?!\/)/i,
);

/** "One for each photo", "but not all together" */
export const keepsApart = says(
  /\b(?:one|1|own) (?:(?:pdf|file|document|one) )?(?:per|for (?:each|every)) (?:photo|picture|pic|image|scan|file|document|one)\b|\bnot (?:all )?(?:together|in one)\b|\beach (?:one )?(?:(?:to )?become|gets?|as|into|in) (?:an?|its own) (?:pdf|file|document)\b/i,
);

/** "Keep page 1 and delete the rest" */
export const letsOthersGo = says(
  /\b(?:delet\w*|remov\w*|take|drop|cut|throw|bin|lose|scrap) (?:out |off |away )?(?:all )?the (?:rest|others?)\b|\bthe (?:rest|others?) (?:\w+ )?(?:go(?:es)?|gone|away|deleted|removed)\b/i,
);

/** "As PNG, 300 dpi" */
export const wantsSharp = says(
  /\b(?:\d+ ?dpi|dpi|resolution|(?:good|high|best|full|print) quality|hd|sharp\w*|pixels?)\b/i,
);

/** "Page 5 as a second file" */
export const namesFiles = says(/\b(?:files?|documents?|pdfs?|separate\w*|second|2nd|another|own|extra|two|2)\b/i);

/** "Half of them are upside down" */
export const isAboutSome = says(/\b(?:half|some|a few|most|several|only the|every (?:other|second))\b/i);

/** "Page 2 of every file", "the first page from all letters" */
export const isOfEachFile = says(
  new RegExp(
    String.raw`\b(?:each|every)\b(?! (?:\w+ )?pages?\b)|(?<!\b(?:not all|some|half|most|one|none) )\b(?:of|from|in|on|off) (?:(?:all|both|the|my|our|these|those|of) )*(?:them|(?:letter|invoice|receipt|payslip|contract|lease|offer|bill|statement|report|certificate|application)s|files|documents|pdfs)\b`,
    'i',
  ),
);
export const isOfMergedFile = says(
  /\b(?:merged|joined|combined|whole|final|finished|big|resulting) (?:\w+ )?(?:one|file|pdf|document|result)\b/i,
);

const WAYS = [/\b(?:right|clockwise)\b/i, /\b(?:left|(?:anti|counter)-?clockwise)\b/i, /\bupside[- ]down\b|\b180\b/i];
/** "2 and 3 to the right, 5 upside down" */
export const turnsManyWays: Test = (text) => WAYS.filter((way) => way.test(text)).length > 1;

/** "Only the phone numbers", "hide just Sabine Kowalski": what stands alone there. */
export const onlyIn = (text: string): string | undefined => /(?<!\bnot )\b(?:only|just)\b([^,.;:!?]*)/i.exec(text)?.[1];

/** How people want a picture that one can read through. */
export const faintIn = (text: string): RegExpExecArray | null =>
  /\b(?:faint|pale|discreet|light(?:er|ly)?|transparent|see[- ]through|see through it|behind|(?:too|so|less) (?:much )?strong)\b/i.exec(
    text,
  );

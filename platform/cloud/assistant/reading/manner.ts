/** How a message is put, where a few words decide: each of these is one question about its text. */
type Test = (text: string) => boolean;
const says =
  (words: RegExp): Test =>
  (text) =>
    words.test(text);

/** "Can you make it smaller?" is a wish. */
const POLITE = /\b(?:can|could|will|would) (?:yo?u|u|it|we)\b|\bplease\b|\bpls\b|\bplz\b/i;
/** A question changes nothing that stands, nor does a complaint: "they don’t get smaller", but "they don’t need to be merged". */
export const isQuestion: Test = (text) =>
  /\?|^(?:will|does|do|did|is|are|was|were|what|which|why|how|where|when|who|can i)\b|^[^.,!?]*\b(?:(?:ca|did|does|has|have|had|was|were|is|are|could|wo)(?:n['’]?t| not)|cannot|(?:they|files|pages) do(?:n['’]?t| not) (?!need|have to))\b[^.,!?]*\W*$|^\W*(?:still )?(?:not \w+ed|no \w+ found)\W*$/i.test(
    text,
  ) && !POLITE.test(text);

/** "There are Italian letters as well", beside a step that takes one language. */
export const wantsMore = says(/^\W*(?:and |please )?add\b|\b(?:too|also|as well|forgot\w*|still|not (?:just|only))\b/i);

/** "One file per customer" joins those of each, which nobody can tell apart; "one per day" joins all that there is by then. */
export const namesGroups = says(
  /\b(?:one|1|own) (?:pdf|file|document) (?:per|for (?:each|every))\b(?! (?:day|night|shift|week|month|quarter|year)\b)/i,
);

/** "Keep page 1 and delete the rest" */
export const letsOthersGo = says(
  /\b(?:delet\w*|remov\w*|take|drop|cut|throw|bin|lose|scrap) (?:out |off |away )?(?:all )?the (?:rest|others?)\b|\bthe (?:rest|others?) (?:\w+ )?(?:go(?:es)?|gone|away|deleted|removed)\b/i,
);

/** "The first two pages separate from the rest" */
export const keepsRest: Test = (text) =>
  /\b(?:from|and) (?:all )?the (?:rest|others?|remaining)\b|\bthe (?:rest|others?) (?:as|into?|to)\b/i.test(text) &&
  !letsOthersGo(text) &&
  onlyIn(text) === undefined;

/** "As PNG, 300 dpi" */
export const wantsSharp = says(
  /\b(?:\d+ ?dpi|dpi|resolution|(?:good|high|best|full|print) quality|hd|sharp\w*|pixels?)\b/i,
);

/** "Below 5 MB" */
export const namesSize = says(/\b\d+ ?(?:[kmg]b?|(?:mega|kilo)\w*)\b|\b(?:limit|maximum|max)\b/i);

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

/** "Except the dates", "but leave the phone numbers alone", "the ages can stay", "names, not dates", up to the next comma or stop. */
const EXCEPTIONS = new RegExp(
  [
    /(?<!["“'‘])\b(?:except|besides|(?<=\b(?:pages?|everything|all) )but|apart from|aside from|other than|excluding|but not|not (?:the|their|on|in|from|for))\b[^.,;]*/,
    // Beside nothing else, "without names" and "never show names" want them gone.
    /(?<=\b(?:names?|address\w*|numbers?|e?-?mails?|phones?|dates?|birth\w*|ibans?|personal\w*|data|info\w*|details|all|everything)\b[^.;]*)(?<!\b(?:do|does|did|is|are|can|may|must|should|will|would|could|shall|['’]s) )\b(?:not|never|without|minus|ignore|ignoring)\b(?! (?:be|to|show|appear|reveal|display|contain|include|have|see|read|possible|allowed|visible|readable|legible|shown|seen|there|only|just|even|want|an?)\b)(?![^.,;]*\beither\b)[^.,;]*/,
    /\b(?:do not|don['’]?t) (?:hide|touch|black|redact|censor|remove)\b[^.,;]*/,
    /(?<!["“'‘])\b(?:leave|keep)\b(?! (?:out|only|just)\b)(?![^.,;]*\b(?:out|off|away|secret|private|hidden|confidential|anonymous)\b)[^.,;]*/,
    /(?<=^|[.,;]|\bbut|\bthough)(?:(?!\b(?:but|though|no|none|nobody|nothing)\b)[^.,;])*(?:(?<!\bnot |n['’]t )\b(?:stays?|remains?)\b(?! (?:\w+ )?(?:hidden|secret|private|confidential|anonymous|unreadable|invisible|readable|visible)\b)|\bnot(?=\s*(?:$|[.,;])))/,
    /\b(?:still need|need to (?:see|read|keep))\b[^.,;]*/,
    /(?<=^|[.,;]|\bbut|\bthough)(?:(?!\b(?:but|though)\b)[^.,;])*\b(?:is|are) (?:fine|ok(?:ay)?|alright)\b/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gi',
);

/** What a text wants, and apart from that what it wants to stay as it is. */
export const splitExceptions = (text: string): { wanted: string; kept: string } => ({
  wanted: text.replace(EXCEPTIONS, ' '),
  kept: (text.match(EXCEPTIONS) ?? []).join(', '),
});

/** The one person, firm or number in "all names except Jane Miller", "all phone numbers except mine". */
export const sparedNameIn = (text: string): string | undefined =>
  /\b(?:my own|mine|ours)\b|(?<=\p{L} )\p{Lu}\p{Ll}+(?: \p{Lu}\p{Ll}+)*/u.exec(splitExceptions(text).kept)?.[0];

/**
 * What people say, by what it means here. Only plain forms are listed: "merge" finds "merged" and "merging". A word has
 * one meaning; where two are possible, the phrases around it decide.
 */
export const MEANINGS: Readonly<Record<string, string>> = {
  add: 'add put insert include apply place stick attach slap give',
  archive: 'pdfa pdf/a pdf-a archive archival archivable preserve preservation',
  big: 'big bigger large larger huge heavy heavier enormous massive bulky giant',
  cannot: 'cannot cant couldnt unable isnt arent wasnt impossible wont',
  change: 'change edit modify alter amend adjust tamper update set',
  convert: 'convert transform export conversion',
  create: 'create build generate produce design',
  explain: 'explain describe summarise summarize explanation',
  fail: 'fail failure error problem crash broken',
  first: 'first beginning top initially 1st',
  folder: 'folder directory subfolder',
  forbid: 'forbid forbidden prevent disable block stop disallow ban prohibit restrict restriction avoid',
  happen: 'happen happened',
  keep: 'keep kept retain hold stay remain',
  last: 'last end finally lastly bottom final',
  lock: 'lock protect encrypt secure safeguard encryption',
  locked: 'locked protected encrypted secured',
  mail: 'mail email e-mail',
  make: 'make get render become',
  turn: 'turn',
  merge: `merge combine join unite bundle collate consolidate concatenate fuse assemble unify bind merger compile stitch append
    combination`,
  move: 'move shift bring reorder',
  name: 'name call',
  nobody: 'nobody noone no-one none',
  not: 'not neither nto dont dnt dotn doesnt never nor shouldnt mustnt didnt neednt',
  no: 'no nah nope',
  // After "not", whose stem it shares.
  note: 'note notes',
  only: 'only just',
  optimize: 'optimize optimise optimization optimisation',
  page: 'page sheet pg',
  password: 'password passcode passphrase passwort pwd pw code',
  people: 'people other others anyone anybody everyone everybody recipient customer client reader somebody someone',
  picture: 'picture image photo photograph screenshot',
  print: 'print',
  signed: 'signed',
  unreadable: 'unreadable illegible invisible',
  read: 'read readable legible see seen view show shown visible',
  redact: `redact blackout censor anonymise anonymize blacken obscure mask hide hid hidden conceal pixelate blur sanitise sanitize
    redaction anonymous anonymisation`,
  remove: `remove delete del kill drop discard erase strip exclude scrap eliminate ditch bin trash rid chuck wipe purge dump vanish disappear
    removal deletion`,
  replace: 'replace exchange substitute',
  result: 'result output',
  rotate: 'rotate rotation spin flip',
  run: 'run execute launch rerun retry process',
  search: 'search lookup',
  find: 'find locate',
  fill: 'fill',
  filled: 'filled',
  protection: 'protection',
  searchable: 'searchable findable',
  send: 'send',
  // After "send" and "give", whose stems they share: somebody else did it.
  sends: 'sends gives gave',
  separate: 'separate separately individual individually',
  shrink: `shrink compress squeeze squash reduce minimise minimize downsize slim condense lighten compression reduction
    optimized`,
  skip: 'skip omit forget cancel',
  // Before "forget" could take it: a step did that.
  missed: 'missed forgot forgotten overlooked',
  small: 'small smal compact',
  smaller: 'smaller smallest lighter lightweight',
  start: 'start begin restart',
  split: 'split divide chop tear halve separated',
  swap: 'swap switch',
  take: 'take taken took',
  throw: 'throw thrown threw',
  text: 'text word term phrase paragraph sentence passage',
  tidy: `tidy clean cleanup improve prepare organise organize beautify handle fix repair enhance better nicer
    neat professional`,
  unlock: 'unlock unprotect decrypt unencrypted unlocked',
  upright: 'upright straight straighten',
  want: 'want need like wish require prefer',
  watermark: 'watermark logo stamp letterhead seal emblem badge crest branding',
  without: 'without',
  workflow: 'workflow automation pipeline',
};

/** Words that may stand anywhere in a phrase without changing it. */
export const LIGHT = `a an the my our your their his her this that these those all of please really very quite
  some any it him i we you us me they them every each both whole entire do does did so
  now too also already would could can will should may might shall to in on at for from with into as by out off over
  there here still ok okay hey hi hello well actually quickly kindly maybe perhaps simply id im ive up wrong
  lets theres lot bit able let help sure have has had which who what new again r u ur together
  dear mr mrs ms dr oh ah hm hmm um uh yeah btw em else everything whatever got pls plz ones myself anymore instead everywhere think guess hope like course
  obviously anyway part sorry oops properly though tho although however`;

/** Words as light as these that mean the same: what lies in the folder, whatever it is, and the forms of "be". */
export const LIGHT_MEANINGS: Readonly<Record<string, string>> = {
  document: 'document doc file pdf paper paperwork stuff material scan',
  thing: 'thing',
  with: 'with w',
  be: 'be is are was were been being am its thats theyre',
};

/** Formats by their names, which are no names of people. */
export const FORMAT_NAMES = 'word excel powerpoint office jpg jpeg png tiff gif svg html csv rtf xml eps slides ocr';

/** What people call their documents, for patterns. */
export const DOCUMENT_KINDS =
  'letter|invoice|receipt|payslip|contract|lease|offer|bill|statement|report|certificate|application|scan|photo';

/** What lies in the folder, who gets it and when. It matters where somebody wants only that, or anything but that. */
export const ASIDE = `letter passport emails mails contract invoice receipt statement report bill application certificate attachment agreement assembly
  lease offer quote booklet brochure manual thesis essay resume template form record minutes slip plan drawing menu order
  people boss colleague customer client patient student parent teacher accountant lawyer doctor tenant landlord supplier
  office court school bank authority portal server website meeting audit department team company firm
  today tomorrow tonight later soon monday tuesday wednesday thursday friday weekend week month quarter year morning
  evening afternoon daily weekly monthly january february march april june july august september october november
  december`;

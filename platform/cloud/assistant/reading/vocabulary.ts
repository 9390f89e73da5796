/**
 * What people say, by what it means here. Only plain forms are listed: "merge" finds "merged" and "merging". A word has
 * one meaning; where two are possible, the phrases around it decide.
 */
export const MEANINGS: Readonly<Record<string, string>> = {
  add: 'add put insert include apply place stick attach slap give',
  archive: 'pdfa pdf/a pdf-a archive archival archivable preserve preservation',
  author: 'author writer creator',
  big: 'big bigger large larger huge heavy heavier enormous massive bulky giant gigantic fat monster monstrous',
  cannot: 'cannot cant couldnt unable isnt arent wasnt impossible wont',
  change: 'change edit editable modify alter amend adjust tamper fiddle update set',
  convert: 'convert transform export conversion',
  create: 'create build generate produce design',
  disappear: 'disappear vanish',
  explain: 'explain describe summarise summarize explanation summary',
  fail: 'fail failure error problem crash broken',
  first: 'first beginning top initially 1st',
  folder: 'folder directory subfolder',
  forbid: 'forbid forbidden prevent disable block stop disallow ban prohibit restrict restriction avoid',
  happen: 'happen',
  happened: 'happened',
  keep: 'keep retain store hold stay remain',
  keyword: 'keyword tag',
  last: 'last end finally lastly bottom final',
  left: 'left anticlockwise counterclockwise counter',
  lock: 'lock protect encrypt secure safeguard protection encryption',
  locked: 'locked protected encrypted secured',
  mail: 'mail email e-mail e-mails',
  make: 'make get render become',
  merge: `merge combine join unite bundle collate consolidate concatenate fuse assemble unify bind merger compile stitch append
    combination`,
  move: 'move shift bring reorder',
  name: 'name call',
  rename: 'rename',
  names: 'names',
  nobody: 'nobody noone no-one none',
  not: 'not neither nto ont ot nt nott noot nnot nothing dont dnt dotn doesnt never nor shouldnt mustnt no nah nope didnt neednt hate dislike',
  // After "not", whose stem it shares.
  note: 'note notes',
  optimize: 'optimize optimise optimization optimisation',
  page: 'page sheet pg',
  password: 'password passcode passphrase passwort pwd pw',
  people: `people other others anyone anybody everyone everybody recipient customer client reader somebody someone they
    them`,
  personal: 'personal private sensitive pii identifying',
  picture: 'picture image photo photograph screenshot',
  print: 'print printable',
  read: 'read readable legible see view show visible learn',
  redact: `redact censor anonymise anonymize blacken obscure mask hide hidden conceal pixelate blur sanitise sanitize
    redaction anonymous anonymisation unreadable illegible invisible`,
  remove:
    'remove delete drop discard erase strip exclude scrap eliminate ditch bin trash rid chuck wipe purge dump strike lose kill removal deletion',
  replace: 'replace swap exchange substitute switch',
  result: 'result output',
  right: 'right clockwise',
  rotate: 'rotate rotation spin flip',
  run: 'run execute launch rerun retry process',
  search: 'search find lookup',
  searchable: 'searchable findable',
  send: 'send',
  // After "send" and "give", whose stems they share: somebody else did it.
  sends: 'sends gives gave',
  separate: 'separate separately individual individually',
  shrink:
    'shrink compress squeeze squash reduce minimise minimize downsize slim condense lighten compression reduction minify',
  skip: 'skip omit forget cancel',
  small: 'small smal smaller smallest tiny lighter lightweight compact',
  start: 'start begin restart',
  split: 'split divide chop tear halve',
  take: 'take',
  text: 'text word term phrase paragraph sentence passage',
  tidy: `tidy clean cleanup improve polish prepare organise organize beautify handle fix repair enhance better nicer nice
    neat professional pretty beautiful`,
  title: 'title titled',
  turn: 'turn turning',
  unlock: 'unlock unprotect decrypt unencrypted unlocked',
  upright: 'upright straight straighten',
  want: 'want need like wish require prefer',
  watermark: 'watermark logo stamp letterhead seal emblem badge crest brand branding',
  without: 'without',
  workflow: 'workflow automation pipeline',
};

/** What lies in the folder. These words say nothing about what should happen to it. */
export const DOCUMENTS = `document doc file pdf letter paper paperwork contract invoice receipt statement report bill
  application certificate attachment agreement lease offer quote booklet brochure manual thesis essay resume template stuff thing
  material scan rest whats-left what-is-left`;

/** Words that may stand anywhere in a phrase without changing it. */
export const LIGHT = `a an the my our your their his her its this that these those all of please just really very quite
  some any it him i we you us me they them every each both whole entire is are was were be been being am do does did so
  now too also already would could can will should must may might shall to in on at for from with into as by out off over
  there here still ok okay hey hi well actually later today quickly kindly maybe perhaps only simply id im ive theyre were
  lets thats theres lot bit able let help sure have has had which who what new again r u ur
  wait sorry oops pls plz oh ah hmm um uh yeah btw em else everything`;

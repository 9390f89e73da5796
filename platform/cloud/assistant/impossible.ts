/** Where somebody asks for this, nothing runs: a run would take the other documents as well. */
export const ONE_BY_NAME = 'works on single documents: a workflow takes all that are in its folder';

/** What no step does, as it follows on "There is no step that …", and how people ask for it. */
export const IMPOSSIBLE: Readonly<Record<string, string>> = {
  'translates documents': 'translate; translation; convert|make to|into english|german|french|spanish|italian',
  'sends documents': `
    ^send * document|it|them|everything|result; ^forward|fax|post; ^mail it|them|everything|result|me; mail to;
    ^upload; ^share * with`,
  'prints on paper': '^print$; ^print document$; print out|copies; print * paper|printer',
  'signs documents': '^sign document|it|them|here|for; add|want * signature',
  'renames files': '^rename document|.pdf; change document name; document names; name result; name * .pdf',
  'writes or changes text': `
    write * text|story|poem|essay; replace text|@; correct * spelling|typos; search replace`,
  'summarizes documents': 'summary|summarize * document$; summary|summarize * .pdf',
  'takes watermarks off': 'remove * watermark',
  'changes the order of pages': 'move|sort|reorder|rearrange|reverse * page; page order',
  'fills in forms': '^fill * form|forms',
  'takes images out of documents': 'extract|remove * picture',
  'highlights words': 'highlight|underline',
  'writes numbers or dates on pages': 'page numbers; number * page; add date|time * page; add * header|footer',
  'finds blank pages': 'blank|empty page; page * blank|empty',
  'straightens crooked scans': 'crooked|skewed|tilted; deskew',
  'changes colors': `
    black-and-white; grayscale|greyscale; colour|color|colours|colors; remove * background; remove * page * background`,
  'crops pages': 'crop; trim * margins|edges; change|resize * page size; resize',
  'reads data out of documents': `
    extract|take|make|read|list * data|table|tables|totals|amounts|sums;
    answers|data|totals|amounts|fields|values out|off|from; form|field answers|data|values;
    table of|with totals|amounts|sums|data; csv|json|data from document; add up`,
  'packs files into an archive': 'zip',
  'handles sound or film': 'mp3|audio|video|film|sound|music',
  'takes properties away': 'remove * metadata|author|title|properties',
  'takes comments out': 'remove * comments|annotations|notes',
  'deletes or moves files: I never touch your documents, results are saved as new ones': `
    ^remove document$; remove * original; replace|overwrite * original; empty|remove * folder; remove .pdf`,
  [ONE_BY_NAME]: `
    only|just|except|not .pdf; only|just|except|not document|picture; run|start .pdf; all|everything but document;
    on|for only|just document; on|for|in first|last document;
    on|for #|one document; on|for first|last # document`,
  'treats some documents otherwise than others': 'unless',
  'sorts files into folders': 'sort * folders; different folders; each * own|separate folder; each * folder',
};

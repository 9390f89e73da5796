/** What people want to know, and how they ask. */
export const ANSWERS: Readonly<Record<string, string>> = {
  'Either works, before or after: only unlocking has to come first, OCR before whatever reads the text, and the password step last. I put steps there by myself.': `
    before|after|first|last * or; before|after * merge|lock|password|flatten|convert|shrink|redact|ocr; which|what|right order; order ok|right|fine|good; order * matter; better|best|faster * before|after|first; be * before|after`,
  'Some steps run on this computer, the others in the Ostrel cloud, which gets the documents for them.': `
    upload|send|leave|go|stay|store|share * somewhere|cloud|internet|online|private; where * data go|run|stored|land; where * document|it|they run|stored;
    upload; private; confidential; safe; gdpr; data protection; who * read|see * document; offline; cloud; server; internet`,
  'Your own documents stay as they are: every result is a new file in the results folder.': `
    what happen * original|originals; what * original|originals; happen|change|overwrite|replace|safe|keep|gone|lost|there * original|originals|old; backup; overwrite; change * my|our document;
    lose|lost * document`,
  'What was blacked out is gone for good: the text under the bars is removed, not just covered. The original still has it, and names that weren’t found stay readable, so look through the result.': `
    really gone|removed; black bars|boxes * remove|away|off|back|safe; undo|reverse|recover * redact|black; still * under|behind|below; sure * gone|all|everything; all @data|@words gone|found|black`,
  'Finding only marks the places; “Redact PDF” is what removes them, so it takes both.': `
    why * redact step|too; need * redact; search * enough`,
  'Web makes small files that load fast in a browser, Print keeps pictures sharp enough for paper, and Minimal file size gives up the most quality.': `
    difference|between * web|print; which|what profile|setting|quality; web or print; what * print|web * mean`,
  'Compressing makes pictures coarser, text stays sharp. If a result looks bad, say “compress less”.': `
    lose|worse|bad|suffer * quality`,
  'I never see the passwords that stand in a step: type a new one in its settings if you don’t know it any more.': `
    password * strong|good|safe|enough|easy; what * put there;
    which|what * password; be password * @secret; password still|right|correct; password * again; show * password`,
  'When the steps are right, say “run it”. If one of them still needs something, I say so.':
    'run * now|already; and now$; what now|next|missing; what * do now|next; ^now$',
  'A workflow gives one kind of result: for another one, such as both Word and PDF, make a second workflow.':
    'have|get both; both * and',
  'What you type here goes to the assistant’s service, and our conversation is kept on this computer.':
    'keep|store|save|remember|read * data|type|write|say|chat|conversation',
  'It depends on the pages: OCR and the searches look at every one, so hundreds of them take a while.':
    'run|running|take|takes * long|normal|minutes|hours|min; be running * min|minutes|hour|hours|long|ages; how long; why|so slow',
  'Say “undo”, and I take back what I changed last. Your own documents never change.': 'can|there * undo; undo * later',
  'There is no preview: run it over a few documents first, and look at the results.':
    'preview; see * before; look * before; try * first',
  'All pages, unless a step names some of them.': 'get|do|be * @pages too|all|also; all|every pages; which pages',
  'I can’t tell what it costs: look at your Ostrel account.':
    'how much * cost|costs|pay; do|does * cost; price; free; credits; expensive',
  'OCR reads English, German, French, Spanish, Italian, Portuguese, Dutch, Finnish, Swedish, Danish and Norwegian, one language at a time.': `
    which|what languages|language; do|does|can * read|know|understand|speak * @language`,
};

export const EVERY_DOCUMENT =
  'A workflow takes every document of its folder. To treat one apart, take it out of that folder, or give it a folder and a run of its own.';

const NO_ARCHIVE = 'An archive file (PDF/A) allows no password: without “Protect PDF” it is valid.';
const PAGES_GONE =
  'The results lack these pages, your own documents still have them. To get them back, tell me to take “Delete pages” out, and run it again.';
const PASSWORD_FAILS = 'I never see passwords: type the right one in the settings of the step, capital letters count.';
/** What only holds where these steps stand. */
export const WHERE: Readonly<Record<string, readonly string[]>> = {
  [NO_ARCHIVE]: ['pdf-to-pdfa', 'protect-pdf'],
  [PASSWORD_FAILS]: ['protect-pdf'],
  [PAGES_GONE]: ['delete-pages'],
};

/** What can't be done for anybody, or not by me, and what to do instead. */
export const HINTS: Readonly<Record<string, string>> = {
  'A workflow runs by itself when you choose “Automatic” below the steps: then it takes each new document that arrives in the folder.': `
    automatic|automatically|automaticly|schedule; happen alone; without me|clicking|click; i|we|they put|add|drop|save * folder; from now; run|start|do * every|each day|night|morning|week|month|hour|time|monday|friday;
    command line; terminal; api; time * arrive|come|land|drop; each|every time * arrive|come|land|drop * folder;
    document|letter|invoice|receipt|bill|contract|order|statement|report|application|form > arrive|come|land|added|drop; by itself|themselves; whenever|always * new`,
  'I can’t stop a run, the “Stop” button above the steps can. What is done by then stays in the results folder; put what is missing into the documents folder, and run it again.': `
    stop * run|it|workflow; ^stop$; stop stop; cancel run|it; abort; forgot|missed * document|exhibit|one|page`,
  'Choose the results folder below the steps, then say “run it”.': 'choose result * folder; choose * folder for result',
  'The results are in the results folder, which you choose below the steps. The button beside it opens it.': `
    where * document|result|it|they|them; open result; cannot find result|document|it|them`,
  'The steps stay as they are: choose the next documents folder above the steps, and run the workflow again. Each folder takes a run of its own.': `
    same * other|next|another|different; for * folder; other|another|different|next|wrong folder|folders; change|use|take|choose * folder; # folders;
    document|they are|lie in > folder`,
  [EVERY_DOCUMENT]: `
    @some; only|except|not|without * @file; not * with others|rest; one of them; skip|leave * @some|@file; leave out * @file`,
  'OCR reads one language at a time: give documents in another one a folder and a run of their own.':
    '@some @language; some|half * @language; @language and|or @language; both|two|several|different language',
  [NO_ARCHIVE]: 'not valid|accept|pdfa; invalid; reject; why * reject|refuse',
  [PASSWORD_FAILS]: 'password * not work; forgot|lost * password',
  [PAGES_GONE]: 'need|want page|@pages back; page|pages|@pages back|missing|gone|lost; need that|those page|pages',
  'Up to 100 MB per file can be sent to the cloud. Make a larger one smaller first, or cut it into parts.': `
    be there limit; why * too big; limit|maximum; document * at once|too much|many; how big * can|may|be`,
  'What wasn’t found stays readable. In scans, nothing is found without OCR in front; and words are only found as they are spelled: tell me those that are left.': `
    still * read|there|visible|readable * @data|@name|@words; @data|@name|@words * still * read|there|visible|readable`,
  'Files are merged by name, or by the numbers in it: to get another order, put a number in front of their names.': `
    must|should|has be|come|go|stand first|last|front|behind; come|go|belong behind|front|after; first * second; wrong order; order * wrong; @file * first|then; first|then @file; order of document; this order; order be; newest|latest|oldest|recent first|last|top; sort|order by; own order; check|choose|decide * order; put letter|cover|invoice|report|list first`,
};

const NO_WAY_BACK = 'No step takes a watermark off again.';
const NO_PASSWORD = 'Without its password a document can’t be unlocked.';

const AMOUNTS = 'salary|salaries|amount|amounts|price|prices|costs|totals|margins|figures|rates';
const NO_FACES = 'Faces, stamps and signatures aren’t found: black bars only cover words.';
const NO_AMOUNTS =
  'Amounts aren’t found by themselves: tell me the words or numbers to black out, or the pages to leave out.';
const NO_GROUPS =
  'No step sorts files into folders, or merges them group by group: a workflow takes everything in its folder. Give each group a folder and a run of its own.';
/** What doesn't hold where one of these steps stands, or where somebody names such values. */
export const UNLESS: Readonly<Record<string, readonly string[]>> = {
  [NO_WAY_BACK]: ['watermark-pdf'],
  [NO_PASSWORD]: ['protect-pdf'],
  [NO_FACES]: ['name', 'words'],
  [NO_AMOUNTS]: ['name', 'words'],
  [NO_GROUPS]: ['pages', 'cut'],
};

/** What can't be done, or not by me, while all else that somebody asks for can. */
export const BESIDE: Readonly<Record<string, string>> = {
  'I can’t send anything: attach the files from the results folder to an e-mail of your own.': `
    ^send; fax * to|this|it|them; send|mail|forward|post|email > to|them|it|him|her|all|out|everyone; ^upload; out to * by mail; by|per|via mail|email;
    get it|them to; reminder; invite; publish`,
  'I can’t print on paper: print the files from the results folder.':
    '^print; print document; print out|copies; on paper; print * printer',
  'Signing isn’t possible here, and a picture of a signature would be none.':
    'sign; must|should|need|get|want signed; add|want|with|missing * signature|initials; ^signature; signature on|under|below',
  'No step writes page numbers, dates or running numbers on pages. In Word files you can add them before they become PDFs.': `
    page|bates numbers|numbering|number; number * page|pages; bates; add|write * date|time * on|top|page|pages; header; footer; running numbers; page x of`,
  'No step renames files.':
    'filename|filenames; ^rename document|@file; rename * by|after|with; rename them|document|result; name|called after|by; file names; change * file name|names; name * files|results * after|by; name them|it|document|result after|by|with|like; name it|them$; name document|result; save * under * name',
  'No step finds blank or double pages: pages go by their numbers.': '@blank; duplicates|doubles',
  'No step mends how a scan looks: crooked, dark or blurred pages stay so.': `
    crooked|skewed|tilted|blurry|dark|pale|faded|stains|shadows; deskew; brightness|contrast|brighter|darker|sharper|sharpen`,
  [NO_FACES]: 'faces|face; number plates; license plates; no|without|redact|black|hide photo|picture|signature',
  'No step changes how text looks.': 'bold|italic|underlined; font|fonts; letters|text * bigger|larger',
  'No step changes colors.':
    'black-and-white; grayscale|greyscale; make|convert|print * grey|gray; colors|colours|color|colour',
  'No step changes the size or the margins of pages.': `
    crop; trim; margins|edges|border|borders; a3|a4|a5|letter size|format; page size; two|2|four|4 pages * one|sheet|page; per sheet; side by side; booklet; resize; scale`,
  [NO_WAY_BACK]: 'remove * watermark; take * watermark off',
  'No step changes the order of pages, or puts pages into a document.': `
    move|sort|reorder|rearrange|reverse|swap|insert|add @pages; page order; page @order; order of pages; pages * mixed; add|insert * blank page`,
  'No step takes a document’s properties out, “Set PDF properties” can only replace them.':
    'remove|without * metadata|author|title; remove|without * document properties; name|author * document info|information|properties',
  'No step takes pictures out of documents.':
    'extract|take|save|get * picture * out|from|of; remove * picture * @pages|page; remove picture',
  'No step takes comments out; “Flatten PDF” makes them a fixed part of the page.':
    'remove|without * comments|annotations|notes; comments|annotations|notes * not * go|see|read|send',
  'An Office file made of a PDF keeps the text, but its layout can differ.': `
    layout|formatting|tables|columns|footnotes|breaks|fonts * broken|wrong|lost|different|gone|messed|mess`,
  'No step highlights words.': 'highlight|underline; circle; arrow; mark * yellow|red|green',
  'No step makes tables of contents, bookmarks or links.':
    'want|need|make|add * table of contents; table of contents; bookmarks|bookmark; hyperlinks; title page; cover page|sheet',
  'No step packs files into an archive.': 'zip; zipped; rar',
  'This kind of file can’t be read here: save it as PDF, JPEG, PNG or a Word file first, from the program it comes from.': `
    convert|make mail; mail to|into|as document; dwg|dxf|idml|indd|psd|ai|heic|dcm|dicom|msg|eml|odt|ods|epub|vsd|webp|bmp|tex|djvu`,
  'Handwriting isn’t read reliably: OCR knows printed text.': 'handwriting|handwritten; written by hand',
};

/** What no step does: whoever asks for it may want nothing of the rest. */
export const IMPOSSIBLE: Readonly<Record<string, string>> = {
  'No step reads amounts or other data out of documents.': `
    in|into|to one|a table|list|spreadsheet; how much * spend|earn|owe|pay; extract|take|make|read|pull|list|get|copy|add * data|answers|numbers|tables|table|totals|total|amounts|amount|sums|sum|prices|list|numbers * out|from|of|off|up;
    amounts|totals|sums|data|values * list|table|out|excel; make * a list; make|want * list|table of; add up; total of; ^count; count page|pages|word|words|document; calculate; csv of; sum; over|above|under|below|more * euro|eur|dollar|dollars|usd|pounds`,
  [NO_AMOUNTS]: `
    without|remove|redact|hide|not|nobody|black * ${AMOUNTS}; take|cross|black out * ${AMOUNTS}; ${AMOUNTS} * must|should|has|have out|away|go|gone`,
  'No step fills letters or receipts from a list.': `
    each|every * own copy|version|letter; each|every * name * on; one|letter|document|receipt|certificate for each|every * list|name|member|child|person|customer; mail merge; serial letter;
    with * name in it; each|every * with * own name`,
  'No step fills in forms.': 'fill|complete * form|forms|application|questionnaire; fill in|out',
  'No step writes or changes text. To change a document’s words, convert it to Word.': `
    make|write me|us * letter|text; write * letter|invoice|text|offer|mail|report|story|reply|document|article; correct|check|fix * spelling|typos|grammar|mistakes;
    replace @name|@text|@words|word|text|name|address|date|logo; change * date|price|address|text|name * in; search replace; rewrite`,
  'No step translates, and OCR doesn’t read that language.': `
    catalan|bulgarian|slovak|slovenian|icelandic|irish|albanian|thai|vietnamese|latin|persian|farsi|urdu|lithuanian|latvian|estonian|turkish|russian|polish|ukrainian|arabic|chinese|japanese|korean|greek|romanian|czech|hungarian|hebrew|croatian|serbian|hindi`,
  'No step translates.': 'translate; @language to|into @language; into|to english|german|french|spanish|italian',
  'I never see what your documents say, so I can’t tell or sum it up.': `
    summary|summarize|summarise * document|contract|report; what * document|contract|letter say|stand|contain; what * say|stand|contain * document|contract; compare|difference|different * document|contract|contracts|versions;
    read * to me; check * whether|if`,
  [NO_GROUPS]: `
    front of every|each; before every|each document; every|each * stay single|separate; sort * into|in folders; each|every * folder; for|per each|every * one document|pdf; one|1 document for|per each|every; each|every people one document; folder for each|every; in|into|as one|1 document each; one|1 document per; group * by; by customer|client|month`,
  'One step has one password for all documents: those with another one need a folder and a run of their own.': `
    random; different one than|for; each|every * own|different password; different|separate|another|own passwords; has|have another|other|different password; password for each|every`,
  [NO_PASSWORD]: `
    not|nobody know|have|remember * password; lost|forgot|forgotten|unknown * password; crack; hack; guess`,
  'I only work on documents.': `
    make|book * appointment; phone call; phone > customer|client|him|her; remind * me; book * room|table|flight; weather;
    mp3|audio|video|film|sound|podcast; qr; qr code; barcode|barcodes`,
  'I never delete or move your own documents: results are new files.': `
    remove|move * original|originals; remove|move * original|originals|old document|files|folder; ^remove document$; clear|empty * folder; remove @file; remove * afterwards`,
};

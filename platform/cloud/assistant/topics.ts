/**
 * Holds the assistant's fixed wording and looks it up by topic. One table answers questions about
 * the application, the other covers small talk; both are merged into a single one, which textOn
 * reads. The questions are at once what a person can pick and the keys of the table, so rewording
 * one changes its key too, and whoever still asks with the old wording no longer gets the answer.
 * The texts are plain constants that know nothing of the current workflow or run, so they have to
 * hold whatever steps stand, and need changing when the steps or the labels on screen that they
 * quote do.
 */
type Texts = Readonly<Record<string, string>>;

/** What people want to know, in words that they can pick. What a step does in their workflow stands before it. */
export const ANSWERS: Texts = {
  'How did the run go?': '',
  'How long does it take?':
    'That depends on the pages: OCR and the searches look at every one, so hundreds of them take a while. How far a run is shows below the steps.',
  'How do I stop a run?':
    '“Stop” above the steps ends it. What is finished by then stays in the results folder, and the message above the steps offers to run the rest.',
  'Can I close it meanwhile?':
    'You can use other programs and close the window, a run goes on. But the computer has to stay on and awake. If a run was cut off, your own files are unharmed: open it in History, and run the rest.',
  'What if a file fails?':
    'It is left out, and the others go on. When the run has ended, the message above the steps says why, and helps to mend it.',
  'Where are the results?':
    'In the results folder, whose name stands below the steps; the button beside it opens it. They are called like your own files, which are still where they were; a merged file is called “merged”, and parts are numbered.',
  'What happens to my own files?':
    'Nothing is deleted or overwritten: your own files stay as they are, where they are, and so do earlier results. Every result is a new file, so after a second run the results are there twice. Look them through before you delete anything yourself.',
  'Which files does it take?':
    'It takes every file in the documents folder, but none in folders inside it. Put in what is missing there, and take out what should be left alone.',
  'How do I choose the files?':
    'Choose their folder above the steps: nothing has to be uploaded file by file. The same steps can run on any folder, one after the other. What you have only on paper, scan or photograph into that folder first.',
  'Can I undo a change?':
    'Say “undo”, and I take back what I changed last. You can also change or delete each step yourself.',
  'Is the workflow saved?':
    'Every change is saved by itself, so nothing has to be told or set again. You find the workflow on the “Workflows” page, beside all others, and can run it as often as you like. To make another one, say “new workflow”, and what it should do.',
  'Can it run by itself?':
    'If you choose “Automatic” below the steps, it runs on every new file in the folder, as long as the application is open or in the background. “Manual” ends that. It can’t start at a set time, and has no command line.',
  'What does it cost?': 'I can’t see prices or credits: look at your Ostrel account.',
  'Do my files leave this computer?':
    'Some steps work on this computer, the others send your files to the Ostrel cloud: I can tell you which once there are steps, but not in which country it stands.',
  'Can others use the workflow?':
    'Others who have this application can use it, too: “Export workflow” in its “⋯” menu saves it as a file, and “Import workflow…” on the “Workflows” page reads that file there.',
  'How do I rename or delete a workflow?': 'With the “⋯” menu above its steps, or beside it on the “Workflows” page.',
  'Who else can help me?':
    'I’m only a program, and know neither a phone number nor more about Ostrel itself. For Ostrel support, “Export diagnostics for support” under Settings saves a file that shows them what went wrong.',
  'Do I have to sign in?': 'Runs and this chat need your Ostrel account. “Sign in” is under Settings.',
  'Who sees this chat?':
    'What you type goes to the assistant’s service. Our chats are kept on this computer, under “Previous chats” above; I only remember this one.',
  'How does this work?':
    'I build the steps that all files in a folder go through: they make documents searchable or smaller, merge, split, turn, lock and redact them, and convert them into PDFs and back. Tell me what should happen, for example “make my scans searchable and merge them”. Then choose the folders above and below the steps, and press “Run workflow”.',
  'What do the steps do?': '',
  'Is anything missing?': '',
  'How do I change a step myself?':
    'Click a step to open its settings, drag it to another place, or delete it with the button at its end. “Add step” adds another. Or just tell me.',
  'Can I try it first?':
    'There is no preview, but nothing can get lost: put a few files into a folder of their own, run it there, and look at the results.',
  'Does the order of the steps matter?':
    'Only unlocking has to come first, OCR before whatever reads the text or makes the files smaller, and the password step last. I put new steps there by myself.',
  'How small and how good do files get?':
    'How much depends on the pictures in them: the smaller the file, the coarser they get. Text stays sharp. Say “smaller” or “better quality”, and run it again: your own files are unharmed.',
  'Which languages does OCR read?':
    'Only English, German, French, Spanish, Italian, Portuguese, Dutch, Finnish, Swedish, Danish and Norwegian, one at a time: say “in German”, for example. Files in another one of these need a folder and a run of their own.',
  'How well does OCR read?':
    'It knows printed text, not handwriting. Faded or blurred print is read with mistakes, and so is everything if the language in its settings is wrong. The page looks as before. No step finds the mistakes: compare what matters with the page.',
  'What can be searched?':
    'Scans and photos can be searched, and their text copied, once OCR has read them. Files from Word and other programs have their text already, and stay as they are.',
  'Is blacked-out text really gone?':
    'Nobody can bring blacked-out text back: it is removed from the result, not just covered. Only your own file still has it.',
  'What is found and blacked out?':
    'The search may miss something, above all in scans: look the results through, and tell me what is left. If too much is black, say what should go instead, such as “only phone numbers”, or certain words.',
  'Which password is it?':
    'The one that is set in the step: “Protect PDF” locks the files with it, “Unprotect PDF” opens them. I never see it. Capital letters and signs have to be typed exactly so; if nobody knows it any more, type a new one in the step’s settings, and run it again.',
  'Who can open the files?':
    'Whoever has the password that is set in the step can open them, in any PDF program and on phones. What they may do then, such as printing, is set there too. Nobody can open them without it, so keep it safe.',
  'What does unlocking need?':
    'That takes the password that the files have now: without it, nobody can unlock them, and no step takes the copy protection off e-books. One step has one password for all files, so those with another one need a folder and a run of their own.',
  'What is an archive file?':
    'Archives take this kind of PDF: it opens everywhere, looks the same in decades, and allows no password. 2b is the usual level; ask whoever gets it which one they need.',
  'What can become a PDF?':
    'Word, Excel, PowerPoint, HTML, CSV and RTF files, photos and other images. A workflow takes one kind of them, and leaves PDFs as they are: convert the others in a run of their own, put those PDFs into the folder, and all can be merged.',
  'How do the PDFs look?':
    'PDFs look as the files do when they are printed: how a table fits on the page is set in the file, under “Page setup”, and “###” is a column that is too narrow. Animations are gone, and a rare font becomes a similar one, which can move lines and lose signs: choose another one in the file.',
  'How do the Office files look?':
    'They look much like the page, and text, tables and pictures can be edited. Check the tables: formulas don’t come back. Scans need OCR first.',
  'What can PDFs become?': 'Word, Excel and PowerPoint files, and PNG or JPEG images: no other kinds.',
  'Which images come out?':
    'Each page that the step names becomes a PNG or JPEG, as it says. How large and sharp they are can’t be set.',
  'How are pages turned?':
    'All pages are turned the same way, or only those whose numbers you name: which ones are upside down isn’t noticed.',
  'Which pages are taken out?':
    'They are missing in every file alike; the first sheet is page 1. Nothing is lost: your own files still have them.',
  'How are files split?':
    'Each part that is named there becomes a file of its own, numbered; the other pages are only in your own file. Where a letter or chapter begins isn’t noticed.',
  'How are files merged?':
    'For another order than that of their names, put a number in front of each. Your own files stay single, and so do the results where nothing is merged.',
  'Where does the picture go?':
    'If it is too large or in the way, change its size or place in the step’s settings; if it is too strong, say “make it faint”. It goes above the text, on every page unless some are named; white around it belongs to the picture.',
  'What happens to form fields?':
    'Fields, ticks and comments stay visible, but nobody can change them any more. Scanned forms have no fields, and stay as they are.',
  'Where do title and author stand?':
    'That is in the file’s properties, not on the pages: programs search it, and show the title at the top of their window. Files that were made earlier keep theirs.',
  'Does a signature stay valid?':
    'A digital signature is no longer valid once a step has changed the file. Your own file keeps it.',
  'How large can files be?':
    'Up to 100 MB each can be sent to the cloud, however many there are. Make a larger one smaller first, or cut it into parts.',
  'Can there be two versions?':
    'A workflow makes one version of each file. A second workflow can make another one, or go on with these results.',
  // What can’t be done, and the next best way.
  'Can it send files?': 'I can’t send anything: attach the files from the results folder to an e-mail of your own.',
  'Can it print on paper?': 'I can’t print on paper: print the files from the results folder.',
  'Can it sign documents?':
    'Signing isn’t possible here. “Watermark PDF” can put a picture of your signature on the pages, but that proves nothing.',
  'Can it write numbers or dates on pages?':
    'No step writes page numbers, dates or running numbers on pages. In Word files you can add them before they become PDFs.',
  'Can it rename files?':
    'No step renames files: results are called like the files that they come from, and a merged one “merged”.',
  'Can it find pages by what is on them?':
    'No step finds pages by what is on them, such as blank or large ones, the last one, or where something new begins: pages go by their numbers, the same in every file.',
  'Can each file get something of its own?':
    'Every file in the folder gets the same: the same steps, pages, password and title. Give those that need something else a folder and a run of their own.',
  'Can it tell whose name it is?':
    'The search finds all of a kind, whoever’s name, number or address it is, and can’t leave single ones readable. Say which words shall go instead, such as “only Anna Berg”: then nothing else is blacked out.',
  'Can it write words across the pages?':
    'A watermark is a picture: write the words in a drawing program, save that as PNG, and choose it in the settings of “Watermark PDF”.',
  'Can it mend bad scans?': 'No step mends how a scan looks: crooked, dark or blurred pages stay so.',
  'Can it black out faces or stamps?': 'Faces, stamps and signatures aren’t found: black bars only cover words.',
  'Can it change fonts or colors?': 'No step changes fonts, colors or how text looks.',
  'Can it change the size of pages?': 'No step changes the size or the margins of pages.',
  'Can it put several pages on a sheet?':
    'No step cuts pages in two, puts several on a sheet, or makes booklets. When you print, your printer may offer the last two.',
  'Do the pages keep their size and look?':
    'The pages keep their size and look, unless a step is there to change that. Smaller files have coarser pictures, but text and drawings stay sharp.',
  'Which parts of a file come into the PDF?':
    'All that would be printed comes into the PDF, every sheet and column too, but no speaker notes. What nobody shall see, such as comments, take out of a copy of the file first.',
  'Can it take a watermark off?': 'No step takes a watermark off again that is part of the page.',
  'Can it move or insert pages?':
    'No step changes the order of pages, or puts pages into each document. Merging joins whole files in the order of their names: a number in front of a name sets its place.',
  'Can it clear the properties of a file?':
    'No step takes a document’s properties out, “Set PDF properties” can only replace them.',
  'Can it take pictures out of documents?': 'No step takes pictures out of documents.',
  'Can it take comments out?': 'No step takes comments out; “Flatten PDF” makes them a fixed part of the page.',
  'Can it highlight words?': 'No step highlights words.',
  'Can it make a table of contents?': 'No step makes tables of contents, bookmarks or links.',
  'Can it make a ZIP file?': 'No step packs files into an archive.',
  'Can it read this kind of file?':
    'This kind of file can be neither read nor made here. To read one, save it as PDF, JPEG, PNG or a Word file first, from the program it comes from.',
  'Can it open websites?': 'I can’t open websites: save the page as HTML in your browser, and it can become a PDF.',
  'Can it read or add up data?':
    'I can’t add up, count or look up what stands in your documents, and no step reads amounts or other data out of them.',
  'Can it fill in or read forms?': 'No step fills in forms, or reads the answers out of them.',
  'Can it find amounts to black out?':
    'The search finds names, addresses, phone numbers, accounts and the like, but no amounts, diagnoses or customer numbers: tell me the words or numbers to black out, or the pages to leave out.',
  'Can it fill letters from a list?': 'No step fills letters or receipts from a list.',
  'Can it change the words of a document?':
    'No step writes or changes text. To change a document’s words, convert it to Word.',
  'Can it translate?': 'No step translates.',
  'Can it tell what documents say?': 'I never see what your documents say, so I can’t tell, compare or sum it up.',
  'Can it compare documents?':
    'I can’t compare documents. Word can, under “Review”, once both are Word files: that conversion I can do.',
  'Is that allowed, or wise?': 'I can’t tell what is allowed, valid or wise: ask somebody who knows the rules there.',
  'Can it sort files into groups?':
    'No step sorts files into folders, or merges them group by group: a workflow takes everything in its folder. Give each group a folder and a run of its own. One file that holds them all can be cut, though.',
  'Is there a step for that?':
    'No step does that. The steps make documents searchable or smaller, merge, split, convert, lock and redact them.',
  'Can it make PDFs for screen readers?':
    'No step makes PDFs ready for screen readers, or checks that. OCR gives scans the text that such programs read.',
  'What is a good password?':
    'A long one that nobody can guess: three words that don’t belong together, say, but no name, house or birthday. I choose none: tell me yours, such as “password: …”.',
};

/**
 * Kept apart from the exported ANSWERS, so that code which goes through the questions there
 * doesn't come across these entries; they are reached through textOn. Most keys here are short
 * names rather than wording to show, while "Something else" reads like a choice. The text for
 * "never-mind" states that nothing has changed, so it is true only as a reply that leaves the
 * workflow alone. What "Something else" promises, searchable and merged scans, is also the example
 * given under "How does this work?", so the two should go on naming things that the steps can do.
 */
const SMALL_TALK: Texts = {
  answer: '',
  greeting: 'What should happen to your documents?',
  thanks: 'You’re welcome.',
  'never-mind': 'All right, nothing has changed.',
  'Something else':
    'I build the steps that your documents go through. Tell me what should happen to them, such as “make my scans searchable and merge them”.',
};

/**
 * In a spread the later table wins. No key stands in both now, but if small talk were given a
 * question that ANSWERS has as well, textOn would return the small-talk text while readers of
 * ANSWERS still saw the other one. Keys therefore have to stay unique across both tables, and the
 * compiler doesn't object to a clash between them, since both are typed as records with any string
 * as key. The merge runs once, when the module loads.
 */
const TEXTS: Texts = { ...ANSWERS, ...SMALL_TALK };
/**
 * The topic must match a key to the letter, with its capitals and question mark: "thanks" gives
 * “You’re welcome.”, but "Thanks" finds nothing. A miss doesn't throw, it returns the fallback,
 * and because the parameter is a plain string the compiler can't catch a misspelled topic either;
 * a caller that needs to know whether a question exists has to check the keys of ANSWERS. The ??
 * replaces only a missing entry, so whatever text a key does have is returned as it stands.
 */
export const textOn = (topic: string): string => TEXTS[topic] ?? '';

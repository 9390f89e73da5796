/** Draws Chinese and Japanese letters where a document doesn't bring its own. */
export const eastAsianFont = '/usr/share/fonts/truetype/droid/DroidSansFallbackFull.ttf';

/** Lets Python tell LibreOffice what to do. */
export const officeBridge = '/usr/lib/python3/dist-packages/uno.py';

const tesseractModels = '/usr/share/tesseract-ocr/5/tessdata';

/**
 * Debian's packages that the document methods call, and what proves that each is there. Plain JavaScript without
 * imports, because the set-up reads it as well, before it has installed anything.
 * @type {{ name: string, command?: string, file?: string }[]}
 */
export const documentPackages = [
  // Keeps documents and what opens them from the rest of the computer.
  { name: 'bubblewrap', command: 'bwrap' },
  { name: 'ghostscript', command: 'gs' },
  { name: 'qpdf', command: 'qpdf' },
  { name: 'libtiff-tools', command: 'tiff2rgba' },
  // Any installed LibreOffice will do: these packages would remove the one that somebody uses on the desktop.
  { name: 'libreoffice-writer-nogui', command: 'soffice' },
  { name: 'libreoffice-calc-nogui', command: 'soffice' },
  { name: 'libreoffice-impress-nogui', command: 'soffice' },
  // Without it, formulas vanish from Word documents.
  { name: 'libreoffice-math-nogui', command: 'soffice', file: '/usr/lib/libreoffice/program/libsmlo.so' },
  { name: 'python3-uno', file: officeBridge },
  { name: 'fonts-liberation', file: '/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf' },
  { name: 'fonts-crosextra-carlito', file: '/usr/share/fonts/truetype/crosextra/Carlito-Regular.ttf' },
  { name: 'fonts-crosextra-caladea', file: '/usr/share/fonts/truetype/crosextra/Caladea-Regular.ttf' },
  { name: 'fonts-droid-fallback', file: eastAsianFont },
  // Korean, the other scripts of the world, and the little pictures that people type.
  { name: 'fonts-nanum', file: '/usr/share/fonts/truetype/nanum/NanumGothic.ttf' },
  { name: 'fonts-noto-core', file: '/usr/share/fonts/truetype/noto/NotoSans-Regular.ttf' },
  { name: 'fonts-noto-color-emoji', file: '/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf' },
  // The same in black, for LibreOffice.
  { name: 'fonts-symbola', file: '/usr/share/fonts/truetype/ancient-scripts/Symbola_hint.ttf' },
  // Tells names from other words.
  { name: 'hunspell-en-us', file: '/usr/share/hunspell/en_US.dic' },
  { name: 'tesseract-ocr', command: 'tesseract' },
  // All languages with Latin letters, and the way up of a page.
  { name: 'tesseract-ocr-script-latn', command: 'tesseract', file: `${tesseractModels}/Latin.traineddata` },
  // Surer of English.
  { name: 'tesseract-ocr-eng', command: 'tesseract', file: `${tesseractModels}/eng.traineddata` },
  { name: 'tesseract-ocr-osd', command: 'tesseract', file: `${tesseractModels}/osd.traineddata` },
];

import { DocumentError } from '../methods/method';
import { missingPackage, runProgram } from '../methods/programs';

/** The wire's names and Tesseract's. */
const CODES = {
  english: 'eng',
  german: 'deu',
  french: 'fra',
  spanish: 'spa',
  italian: 'ita',
  portuguese: 'por',
  brazilian: 'por',
  dutch: 'nld',
  finnish: 'fin',
  swedish: 'swe',
  danish: 'dan',
  norwegian: 'nor',
  japanese: 'jpn',
  chinese: 'chi_sim',
  korean: 'kor',
} as const;

/** Tesseract's code, once it is certain that the language is installed. */
export async function installedLanguage(language: string): Promise<string> {
  if (!Object.hasOwn(CODES, language)) {
    const choice = Object.keys(CODES).join(', ');
    throw new DocumentError('LanguageUnknown', `Text in “${language}” can't be recognised. Choose one of: ${choice}.`);
  }
  const code = CODES[language as keyof typeof CODES];
  const installed = (await runProgram('tesseract', ['--list-langs'])).split(/\s+/);
  if (installed.includes(code)) return code;
  const name = `tesseract-ocr-${code.replace('_', '-')}`;
  throw missingPackage(`Text recognition for “${language}” is not installed on this machine.`, name);
}

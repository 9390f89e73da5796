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

const OTHER_LETTERS: readonly string[] = [CODES.japanese, CODES.chinese, CODES.korean];

/**
 * Tesseract's code, once it is certain that the language is installed. Where none is named, all at once with Latin
 * letters: one alone doesn't know the accents of the others.
 */
export async function installedLanguage(language?: string): Promise<string> {
  if (language === undefined) {
    const installed = await installedCodes();
    const latin = Object.values(CODES).filter((code) => installed.includes(code) && !OTHER_LETTERS.includes(code));
    return latin.length > 0 ? [...new Set(latin)].join('+') : installedLanguage('english');
  }
  if (!Object.hasOwn(CODES, language)) {
    const choice = Object.keys(CODES).join(', ');
    throw new DocumentError('LanguageUnknown', `Text in “${language}” can't be recognised. Choose one of: ${choice}.`);
  }
  const code = CODES[language as keyof typeof CODES];
  if ((await installedCodes()).includes(code)) return code;
  const name = `tesseract-ocr-${code.replace('_', '-')}`;
  throw missingPackage(`Text recognition for “${language}” is not installed on this machine.`, name);
}

const installedCodes = async (): Promise<string[]> => (await runProgram('tesseract', ['--list-langs'])).split(/\s+/);

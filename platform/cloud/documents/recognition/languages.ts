import { join } from 'node:path';
import { DocumentError } from '../method';
import { missingPackage, runProgram } from '../programs';

/** One model knows the accents of all languages with Latin letters: who reads with a single language loses the others'. */
const LATIN = 'Latin';
const LATIN_LANGUAGES =
  'english german french spanish italian portuguese brazilian dutch finnish swedish danish norwegian'.split(' ');
/** The wire's names and Tesseract's. */
const MODELS = new Map([
  ...LATIN_LANGUAGES.map((language) => [language, LATIN] as const),
  ['japanese', 'jpn'],
  ['chinese', 'chi_sim'],
  ['korean', 'kor'],
]);

/** The file of Tesseract's model for a language. */
export async function installedModel(language: string): Promise<string> {
  const model = MODELS.get(language);
  if (!model) {
    const choice = [...MODELS.keys()].join(', ');
    throw new DocumentError('LanguageUnknown', `Text in “${language}” can't be recognised. Choose one of: ${choice}.`);
  }
  const [first = '', ...installed] = (await runProgram('tesseract', ['--list-langs'])).split('\n');
  const folder = /"(.+)"/.exec(first)?.[1];
  if (folder && installed.includes(model)) return join(folder, `${model}.traineddata`);
  const name = model === LATIN ? 'tesseract-ocr-script-latn' : `tesseract-ocr-${model.replace('_', '-')}`;
  throw missingPackage(`Text recognition for “${language}” is not installed on this machine.`, name);
}

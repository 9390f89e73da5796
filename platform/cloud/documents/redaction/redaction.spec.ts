/*
 * Runs redactions through a real service and reads the results back to see whether the removed
 * words can still be found. The table hands each document and its texts to proveRedaction; a
 * control leaves one name unredacted on purpose, to show that this check can fail. The later tests
 * call the service directly, with places that a search has found or with spelled words that have
 * no place. All share one service, which has to be started before the first test and closed after
 * the last.
 */
import { PDFDocument } from '@cantoo/pdf-lib';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { unpacked } from '../../../paxlin/fixtures/judges';
import { turnedDocument } from '../testing/archive-cases';
import { converted } from '../testing/conversion-cases';
import {
  ACCOUNT,
  ADDRESS,
  NAME,
  drawnHead,
  headersInCode,
  invoiceWithData,
  misreadScan,
  partedNames,
  sealedLetter,
  turnedForm,
} from '../testing/hiding-places';
import { paragraph, wordFile } from '../testing/office-files';
import { proveRedaction } from '../testing/prove-redaction';
import { boxedForm } from '../testing/reading-cases';
import { sharedForm } from '../testing/redaction-cases';
import { changedDocument, scannedDocument, stampedContract } from '../testing/samples';
import { readableText, seenText } from '../testing/traces';
import type { Region } from '../testing/traces';
import { spelled } from './spelled-words';
import { SECRET, secretDocument } from '../testing/secret-document';
import { ServiceCaller } from '../testing/service-caller';

let service: ServiceCaller;
beforeAll(async () => {
  service = await ServiceCaller.start();
});
afterAll(() => service.close());

/**
 * Answers a function, so the conversion starts only when a test asks for its document. The line
 * goes into the markup as it stands, so it can't hold signs such as < or &.
 */
const letter = (line: string) => (): Promise<Buffer> =>
  converted(wordFile(paragraph(`<w:t>${line}</w:t>`)), 'docx', 'pdf');

const SIGNERS = ['Rosalind Whitcombe', 'Dennis Hollister'] as const;

/** `e2e/steps/redaction` does the same with any folder of documents. */
it.concurrent.each<[string, () => Promise<Buffer>, string[], string[]?]>([
  ['a scan that lies on its side', () => scannedDocument([{ sheet: 1, page: 3 }]), ['Margaret Ellison', '4711']],
  ['a contract with a stamp', () => stampedContract(...SIGNERS), [...SIGNERS]],
  ['a form with a box for each letter', boxedForm, ['219099999', 'SUVOROV']],
  ['an Arabic letter', letter('السيد يحيى القيسي وقع العقد'), ['يحيى القيسي']],
  ['a Hebrew letter', letter('הדייר משה כהן חתם'), ['משה כהן']],
  ['a Greek and Russian letter', letter('Ο Νίκος Παπαϊωάννου, Наталья Йовлева'), ['Παπαϊωάννου', 'Йовлева']],
  ['turned pages that become PDF/A in between', turnedDocument, ['Margaret Ellison'], ['to-pdfa']],
  ['a page that says it everywhere', secretDocument, [SECRET]],
  ['a document that said something else before', () => changedDocument('OLDPRICE', 'NEWPRICE'), ['NEWPRICE']],
  ['a drawing that two pages share', sharedForm, [SECRET]],
  ['a scan whose text was misread long ago', misreadScan, [NAME]],
  ['the fields of a turned form', turnedForm, [NAME, '219-09-9999']],
  ['an invoice with its data', invoiceWithData, [ACCOUNT, ADDRESS]],
  ['headers that stand in the pages’ code once more', headersInCode, [NAME]],
  ['a letter whose head is a drawing', drawnHead, [NAME]],
  ['a letter with a seal and spot colors', sealedLetter, [NAME]],
])('nothing is left in %s', async (_, document, texts, between) => {
  const wanted = texts.map((text) => ({ text, page: 1 }));
  const { words: proofs, silentPages } = await proveRedaction(service, await document(), wanted, { between });
  // The proofs must come in the order of the texts, each with nothing left.
  expect(proofs).toEqual(texts.map((text) => ({ text, places: expect.any(Number), left: [] })));
  // Any number passes above, even 0, and a text that was never found leaves nothing behind either.
  // So each needs at least one place.
  expect(proofs.every(({ places }) => places > 0)).toBe(true);
  expect(silentPages).toEqual([]);
});

it('is proved by a check that sees what was forgotten', async () => {
  const wanted = [NAME, 'Rotterdam'].map((text) => ({ text, page: 1 }));
  const contract = await stampedContract(...SIGNERS);
  const { words } = await proveRedaction(service, contract, wanted, { forgotten: NAME });
  // Answers follow the order of the wanted texts: the forgotten name shows up in all three kinds
  // of traces, while Rotterdam, which was redacted in the same run, shows up in none.
  expect(words.map(({ left }) => left)).toEqual([['text', 'picture', 'file'], []]);
});

it('finds a name that another page or column parts', async () => {
  const queries = [{ text: NAME }];
  // The document is built once for the search and again for the redaction, so the boxes fit only
  // if both turn out alike.
  const { textBoxes } = await service.find('text-bounding-boxes', { queries }, await partedNames());
  const [{ matches }] = textBoxes as [{ matches: { boxes: Region[] }[] }];
  const redacted = await service.change(
    'redact',
    { redactions: matches.flatMap(({ boxes }) => boxes) },
    await partedNames(),
  );
  // Either half of the name alone would be a failure, since the halves stand apart.
  expect(await readableText(redacted)).not.toMatch(/Margaret|Ellison/);
  // The text around the name has to survive in this order; [^]* also runs across line breaks.
  expect(await readableText(redacted)).toMatch(/paid[^]*Bristol[^]*signed by Mrs[^]*who lives there/);
});

it('keeps the colors of a picture, however short a word is', async () => {
  // A lone 3 is too short for cleanerOf to make a pattern of it, so such a word changes no strings
  // beside the pages.
  const redacted = await service.change('redact', { redactions: spelled('3') }, await sealedLetter());
  // Hex digits may be written in either case, hence the lower case before comparing.
  expect(unpacked(redacted).toLowerCase()).toContain('<cc2200113388>');
});

it('finds a word by itself that no place was given for, whoever reads it', async () => {
  const contract = await stampedContract(...SIGNERS);
  const redacted = await service.change('redact', { redactions: spelled('Margaret Ellison') }, contract);
  // Without this, a contract that never held the name would pass the checks below.
  expect(await readableText(contract)).toContain('Margaret Ellison');
  expect(await readableText(redacted)).not.toContain('Ellison');
  expect(await seenText(redacted, 1)).not.toContain('Ellison');
});

it('knows a word of the title that has another title meanwhile', async () => {
  const queries = [{ text: NAME }];
  const { textBoxes } = await service.find('text-bounding-boxes', { queries }, await turnedForm());
  const [{ matches }] = textBoxes as [{ matches: { boxes: object[] }[] }];
  const renamed = await service.change(
    'set-properties',
    { title: `The form that ${NAME} has sent` },
    await turnedForm(),
  );
  // The boxes were found before the title changed. What stands below them gives the phrase, which
  // is then looked for in the new title.
  const redacted = await service.change('redact', { redactions: matches.flatMap(({ boxes }) => boxes) }, renamed);
  expect((await PDFDocument.load(redacted)).getTitle()).toBe('The form that █ has sent');
});

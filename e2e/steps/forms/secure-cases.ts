/*
 * Describes the cases for passwords, permissions and redaction. Protected files are judged by what
 * qpdf reports for a given password, redacted ones by the text that can still be extracted. Two
 * small factories, one for permissions and one for personal data, derive the choices, the stored
 * settings and the check from a few arguments, so that these can't drift apart. The cases for
 * groups of personal data are built from the step's own definition when the module is loaded.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { getBlockById } from '@orvend/core-utils';
import { drawnDocument } from '../../../platform/cloud/documents/testing/drawn-document';
import { PERSONAL_DATA } from '../../../platform/cloud/documents/testing/personal-data-samples';
import { protectedDocument, report } from '../../../platform/cloud/documents/testing/samples';
import { text, unpacked } from '../../../platform/paxlin/fixtures/judges';
import type { Choice } from './choices';
import { addWord, tick, tickFound, type, untick } from './choices';
import type { FormCase, SavedFile } from './form-case';

/** The permissions of a person who opens the file with this password; undefined if the password is wrong. */
function allowedBy(password: string, file: SavedFile | undefined): string[] | undefined {
  const args = ['--show-encryption', `--password=${password}`, file?.path ?? ''];
  // Throws if qpdf exits with an error, so only a report that was printed normally is read below.
  const said = execFileSync('qpdf', args, { encoding: 'utf8' });
  if (said.startsWith('Incorrect password')) return undefined;
  // Takes the text before “: allowed” on each line, such as “modify forms”. Lines that end in “:
  // not allowed” don't match.
  const deeds = [...said.matchAll(/^(.+): allowed$/gm)].map(([, deed = '']) => deed);
  // These two lines don't stand for a single choice in the form, and would otherwise have to be in
  // the expected lists.
  return deeds.filter((deed) => !/accessibility|anything/.test(deed));
}

/** A case with only an owner password. In a new step, “Print” is already ticked. */
const allows = (name: string, choices: readonly Choice[], permissions: string, expected: string[]): FormCase => ({
  name: `Protect and allow ${name}`,
  offer: 'Protect PDF',
  search: 'password',
  choices: [type('Password for permissions', 'own er'), ...choices],
  stored: { 'Protect PDF': { ownerPassword: 'own er', permissions } },
  documents: { 'report.pdf': report },
  judge: ([file]) => {
    // Without a password to open, the file opens for everybody, but only with the chosen
    // permissions.
    assert.deepEqual(allowedBy('', file), expected);
    // A list is truthy even if it is empty, so this asks only whether the owner password is
    // accepted.
    assert(allowedBy('own er', file));
  },
});

/**
 * The cases for a single permission untick “Print” first, because it would otherwise be in both
 * the setting and the report. High quality printing keeps it, and so expects two permissions.
 */
const PROTECT_CASES: readonly FormCase[] = [
  {
    name: 'Protect with both passwords',
    offer: 'Protect PDF',
    search: 'protect',
    choices: [
      type('Password to open', 'Öffnen 1'),
      type('Password for permissions', 'Ändern 2'),
      tick('Reorder pages'),
      tick('Edit'),
    ],
    stored: {
      'Protect PDF': { userPassword: 'Öffnen 1', ownerPassword: 'Ändern 2', permissions: 'print,modify,assemble' },
    },
    documents: { 'report.pdf': report },
    judge: ([file]) => {
      // This is the order in which qpdf prints the permissions, not the order of the setting,
      // where “modify” stands before “assemble”.
      const expected = ['print low resolution', 'modify document assembly', 'modify other'];
      // Tries no password, the one to open and the one for permissions. Only the first is refused,
      // and the report lists the same permissions for the other two.
      const allowed = ['', 'Öffnen 1', 'Ändern 2'].map((password) => allowedBy(password, file));
      assert.deepEqual(allowed, [undefined, expected, expected]);
    },
    isQuick: true,
  },
  {
    name: 'Protect with a password to open alone',
    offer: 'Protect PDF',
    search: 'permission',
    choices: [type('Password to open', 'geheim'), untick('Print')],
    stored: { 'Protect PDF': { userPassword: 'geheim', permissions: '' } },
    documents: { 'report.pdf': report },
    // Checks only who can open the file, not what the report says about permissions.
    judge: ([file]) => {
      assert.equal(allowedBy('', file), undefined);
      assert(allowedBy('geheim', file));
    },
  },
  allows('printing', [], 'print', ['print low resolution']),
  allows('nothing', [untick('Print')], '', []),
  allows('editing', [untick('Print'), tick('Edit')], 'modify', ['modify other']),
  allows('copying', [untick('Print'), tick('Copy text and images')], 'copy', ['extract for any purpose']),
  allows('comments', [untick('Print'), tick('Add comments')], 'annotate', ['modify annotations']),
  allows('filling forms', [untick('Print'), tick('Fill forms and sign')], 'form', ['modify forms']),
  allows('reordering', [untick('Print'), tick('Reorder pages')], 'assemble', ['modify document assembly']),
  allows('fine printing', [tick('Print high quality')], 'print,print-hq', [
    'print low resolution',
    'print high resolution',
  ]),
  {
    name: 'Remove a password',
    offer: 'Unprotect PDF',
    search: 'remove password',
    choices: [type('Current password', 'owner')],
    stored: { 'Unprotect PDF': { password: 'owner' } },
    documents: { 'locked.pdf': async () => protectedDocument(await report()) },
    judge: ([file]) => {
      // The file opens without a password.
      assert.match(file ? text(file.bytes) : '', /Yearly report/);
    },
  },
];

/**
 * “Confidential” differs in case from the word that is typed, and “draft copy” is broken across
 * two lines, so both have to be found in spite of that.
 */
const LINES = ['This is Confidential.', 'The draft', 'copy is paid in full.', 'Nothing else is secret.'];

/**
 * “nowhere” isn't in the letter; a word without a match must not make the run fail.
 */
const WORD_CASE: FormCase = {
  name: 'Black out words',
  offer: 'Redact specific words',
  search: 'words',
  choices: [addWord('confidential'), addWord('draft copy'), addWord('nowhere')],
  stored: { 'Find words to redact': { texts: 'confidential,draft copy,nowhere' }, 'Redact PDF': {} },
  documents: {
    'letter.pdf': () => drawnDocument([{ texts: LINES.map((line, index) => [50, 80 + index * 16, line]) }]),
  },
  judge: ([file]) => {
    assert(file);
    // Joining the bare words with spaces makes the comparison independent of line breaks and
    // punctuation. It also shows that the neighbours of the redacted words are still there.
    assert.deepEqual(
      text(file.bytes)
        .match(/[A-Za-z]+/g)
        ?.join(' '),
      'This is The is paid in full Nothing else is secret',
    );
    // Extracted text alone doesn't prove that the words have left the file. They are searched one
    // by one, so half of “draft copy” would be noticed as well.
    assert.doesNotMatch(unpacked(file.bytes), /confidential|draft|copy/i);
  },
  isQuick: true,
};

/**
 * Each kind has its own line in the form, so a line that is missing from the result points to one
 * kind.
 */
const LABELLED = Object.entries(PERSONAL_DATA).map(([kind, line]) => ({ kind, line: line.replaceAll('=', '') }));
const form = () => drawnDocument([{ texts: LABELLED.map(({ line }, index) => [50, 40 + index * 18, line]) }]);

/** Only the chosen kinds of personal data are redacted. */
const finds = (name: string, choices: readonly Choice[], kinds: readonly string[]): FormCase => ({
  name: `Black out ${name}`,
  offer: 'Redact personal information',
  search: 'personal',
  choices,
  stored: { 'Find personal information': { piiTypes: kinds.join(',') }, 'Redact PDF': {} },
  documents: { 'form.pdf': form },
  judge: ([file]) => {
    const left = file ? text(file.bytes) : '';
    // A line counts as gone as soon as it can't be found whole, even if only the value in it was
    // removed.
    const gone = LABELLED.filter(({ line }) => !left.includes(line)).map(({ kind }) => kind);
    // Equality works in both directions: a chosen kind that is still there fails, and so does a
    // kind that was redacted without being chosen. Both lists are sorted because one follows the
    // form and the other the choices.
    assert.deepEqual(gone.sort(), [...kinds].sort());
  },
});

const groups = getBlockById('extract-pii').parameters.find(({ name }) => name === 'piiTypes')?.piiGroups ?? [];

/**
 * The last case ticks the passport before the name but expects NAME first, so the setting doesn't
 * follow the order of the clicks.
 */
export const SECURE_CASES: readonly FormCase[] = [
  ...PROTECT_CASES,
  WORD_CASE,
  ...groups.map(({ groupLabel, types }) => finds(groupLabel, [tick(`Select all ${groupLabel}`)], types)),
  finds('single kinds', [tickFound('Passport Number', 'pass'), tickFound('Name', 'name')], ['NAME', 'PASSPORT_NUMBER']),
];

/*
 * Builds the table of patterns that recognise personal data by its form, by the label in front of
 * it, or by both. Small pieces of pattern text for dates and addresses are joined into larger
 * expressions, and these stand in one raw table beside the handwritten ones. When the module
 * loads, the raw table is copied with new word boundaries and the Unicode flag, and only this copy
 * is exported. Nothing here searches a text; check digits and account lengths are left to the
 * functions that entries name as their check.
 */
import { isIPv6 } from 'node:net';
import { isValidBIC } from 'ibantools';
import { luhn, vehicleNumber, verhoeff, weighted } from './check-digits';
import { IBAN_FORM, ibanIn } from './iban';

/**
 * An entry with neither `label` nor `check` rests on its form alone, so that form has to be
 * narrow. Loose forms, such as three or four digits for a CVV, depend on a label.
 */
export interface Kind {
  /**
   * Not unique: SSN, ADDRESS and others have several entries, so a lookup by type has to expect
   * more than one. `ALSO` uses the same strings as keys.
   */
  type: string;
  /**
   * Carries the flag “g”, so `test` and `exec` would move the `lastIndex` of an object that all
   * users of the table share.
   */
  form: RegExp;
  /** What has to stand right in front of it, for values whose form says little. */
  label?: RegExp;
  /** Looks closer at a text with the right form: false rejects it, and a string is the part of it that counts. */
  check?: (text: string) => boolean | string;
}

/** Words that end right before the value; a form may put a few signs or a new line in between. */
const after = (...labels: string[]): RegExp =>
  new RegExp(
    `(?:^|[^\\p{L}])(?:${labels.join('|')})(?: ?(?:number|num|code|no|nr|id|#)\\b\\.?)*(?: (?:is|was))?[^\\p{L}\\d]*$`,
    'iu',
  );

/**
 * The first letters decide and `[A-Za-z]*` takes the rest, so “Sep”, “Sept.” and “September” all
 * fit. Cases are spelled out because the date forms lack the flag “i”.
 */
const MONTH =
  '(?:[Jj]an|[Ff]eb|[Mm]ar|[Aa]pr|[Mm]ay|[Jj]une?|[Jj]uly?|[Aa]ug|[Ss]ep|[Oo]ct|[Nn]ov|[Dd]ec|JAN|FEB|MAR|APR|MAY|JUN|JUL|AUG|SEP|OCT|NOV|DEC)[A-Za-z]*\\.?';
/**
 * Serves both places of a numeric date, since either may come first: 31/12/2024 and 12/31/2024
 * both fit. So does 31/31/2024, as no calendar is consulted.
 */
const DAY_OR_MONTH = '(?:0?[1-9]|[12]\\d|3[01])';
/**
 * Ordinal endings are accepted only beside a month's name; numeric dates use `DAY_OR_MONTH`
 * directly.
 */
const DAY = `${DAY_OR_MONTH}(?:st|nd|rd|th)?`;
/**
 * `\1` and `\2` make both separators equal: “03/04/2024” fits, “03/04-2024” doesn't. They count
 * capturing groups from the start of the finished expression, so nothing that captures may be put
 * before `DATE`, and swapping the first two lines means renumbering. Users must wrap it in a group
 * because of the bare alternatives.
 */
const DATE = [
  `${DAY_OR_MONTH}([./-])${DAY_OR_MONTH}\\1(?:\\d{4}|\\d{2})`,
  '\\d{4}([/-])\\d\\d\\2\\d\\d',
  `${DAY}[ -]${MONTH},?[ -]\\d{4}`,
  `${MONTH} ${DAY},? \\d{4}`,
].join('|');
/**
 * Continues a date, so it begins with what joins the two: “, at 2:30 p.m.” or “T14:30:00Z”.
 * `DATE_TIME` ends with `(?!\w)` instead of `\b`, which keeps the last dot of “p.m.”.
 */
const TIME = '(?:,? (?:at )?|T)\\d{1,2}:\\d\\d(?::\\d\\d)?(?: ?[AaPp]\\.?[Mm]\\.?|Z)?';

/**
 * Must stay free of backslash escapes, because `STREETS` also uses it in capitals, where `\b`
 * would turn into `\B`.
 */
const STREET =
  '(?:Street|St|Avenue|Ave|Road|Rd|Boulevard|Blvd|Lane|Ln|Drive|Dr|Court|Ct|Way|Place|Pl|Square|Sq|Terrace|Parkway|Pkwy|Highway|Hwy|Crescent|Close|Circle|Cir|Mews|Gardens|Hill|Row|Walk|Quay)';
/**
 * The `\b` keeps “St” from matching the start of “Stone”; the dot of “St.” comes after that
 * boundary.
 */
const STREETS = `(?:${STREET}|${STREET.toUpperCase()})\\b\\.?`;
/**
 * Three forms, in this order: “62701” or “62701-1234”, British “SW1A 1AA”, Canadian “K1A 0B1”.
 */
const POSTCODE = '(?:\\d{5}(?:-\\d{4})?|[A-Z]{1,2}\\d[A-Z\\d]? ?\\d[A-Z]{2}|[A-Z]\\d[A-Z] ?\\d[A-Z]\\d)';
/**
 * Up to three capitalised words. The last one may take a space that the next part needs;
 * backtracking then gives it back.
 */
const TOWN = "(?:\\p{Lu}[\\p{L}.'-]+ ?){1,3}";
/**
 * Joined without separators, so each optional part brings its own comma and white space, which may
 * be a new line. “12 Main St., Apt 4, Springfield, IL 62701” is taken as “12 Main St.”, then “,
 * Apt 4”, then the town, state and postcode. Without a postcode the whole third part is dropped,
 * since capitalised words alone could be anything.
 */
const ADDRESS = [
  `\\b\\d{1,5}[A-Za-z]?,? (?:[NSEW]\\.? )?(?:\\p{Lu}[\\p{L}'.-]*|\\d+(?:st|nd|rd|th))(?: \\p{Lu}[\\p{L}'.-]*){0,3}? ${STREETS}`,
  `(?:,?\\s+(?:Apt|Apartment|Suite|Ste|Unit|Flat|Floor|#)\\.? ?[\\w-]+)?`,
  `(?:,?\\s+${TOWN}(?:,?\\s+[A-Z]{2}\\b)?,?\\s+${POSTCODE}\\b)?`,
].join('');
/**
 * Here the kind of street is the end of the name, the house number follows it, and the postcode
 * precedes the town: “Hauptstraße 12, 10115 Berlin”.
 */
const CONTINENTAL =
  '(?<!\\p{L})\\p{Lu}[\\p{L}-]*(?:straße|strasse|str\\.|weg|platz|allee|gasse|ring|straat|laan|plein|gatan|vägen)\\.? \\d{1,4} ?[a-z]?\\b(?:,?\\s+(?:[A-Z]{1,2}-)?\\d{4,5} \\p{Lu}[\\p{L}-]+)?';

/** Where a word begins or ends; the usual sign for it takes “ä” for such a place. */
const EDGE = '(?:(?<=[\\p{L}\\d_])(?![\\p{L}\\d_])|(?<![\\p{L}\\d_])(?=[\\p{L}\\d_]))';
/**
 * Works on the pattern's text, so `\b` must not stand inside a character class. The added “u”
 * gives `\p{L}` its meaning, but also makes the syntax strict: a needless escape in a form throws
 * while the module loads.
 */
const withEdges = ({ source, flags }: RegExp): RegExp =>
  new RegExp(source.replaceAll('\\b', EDGE), flags.includes('u') ? flags : `${flags}u`);

/**
 * One text can fit several entries: nine digits may be a routing number, an SSN or a passport, and
 * the label tells which. For routing, 123456780 gives 3+14+3+12+35+6+21+56+0 = 150, which 10
 * divides, so it passes. Some types pair a strict form without a label with a looser one that
 * needs it: an Aadhaar number in groups of four stands alone, twelve digits in a row need the word
 * in front. `ibanIn` returns a string because its form may run on into the following words.
 */
const FORMS: readonly Kind[] = [
  {
    type: 'EMAIL',
    // Its last part may stand on the next line.
    form: /(?<![\p{L}\d._%+-])[\p{L}\d._%+-]{1,64}@[\p{L}\d-]+(?:(?:\.[\p{L}\d-]+)*\.\p{L}{2,}|\.(?=\s))/gu,
  },
  { type: 'URL', form: /\b(?:https?:\/\/|www\.)[^\s<>"')]+[^\s<>"').,;:]/gi },
  {
    type: 'URL',
    form: /(?<![@\w.-])(?:[a-z\d-]+\.)+(?:com|org|net|edu|gov|io|info|eu|co\.uk)\b(?:\/[^\s<>"')]*)?(?!@)/gi,
  },
  { type: 'IP_ADDRESS', form: /(?<![\d.])(?:(?:25[0-5]|2[0-4]\d|1?\d?\d)\.){3}(?:25[0-5]|2[0-4]\d|1?\d?\d)(?!\.?\d)/g },
  { type: 'IP_ADDRESS', form: /(?<![\w:])[\da-f]{1,4}:[\da-f:]{4,35}[\da-f](?![\w:])/gi, check: isIPv6 },
  { type: 'MAC_ADDRESS', form: /\b[\da-f]{2}([:-])[\da-f]{2}(?:\1[\da-f]{2}){4}\b/gi },

  {
    type: 'CREDIT_DEBIT_NUMBER',
    form: /\b[2-6]\d{3}(?:[\s-]?\d{4}){2}[\s-]?\d{1,4}\b|\b3[47]\d{2}[\s-]?\d{6}[\s-]?\d{5}\b/g,
    check: luhn,
  },
  {
    type: 'CREDIT_DEBIT_CVV',
    form: /\b\d{3,4}\b/g,
    label: after('cvv2?', 'cvc2?', 'cid', 'security code', 'card verification'),
  },
  {
    type: 'CREDIT_DEBIT_EXPIRY',
    form: /\b(?:0?[1-9]|1[0-2]) ?[/-] ?(?:20)?\d\d\b/g,
    label: after(
      'exp',
      'expiry',
      'expires',
      'expiration',
      'expiry date',
      'expiration date',
      'valid thru',
      'valid until',
    ),
  },
  { type: 'IBAN', form: IBAN_FORM, check: ibanIn },
  {
    type: 'SWIFT_CODE',
    form: /\b[A-Z]{6}[A-Z\d]{2}(?:[A-Z\d]{3})?\b/g,
    label: after('swift', 'bic', 'swift ?/ ?bic', 'bic ?/ ?swift'),
    check: isValidBIC,
  },
  {
    type: 'BANK_ROUTING',
    form: /\b\d{9}\b/g,
    label: after('routing', 'transit', 'aba', 'rtn'),
    check: weighted([3, 7, 1, 3, 7, 1, 3, 7, 1], 10),
  },
  { type: 'BANK_ROUTING', form: /\b\d\d([ -]?)\d\d\1\d\d\b/g, label: after('sort') },
  { type: 'BANK_ACCOUNT_NUMBER', form: /\b\d(?:[ -]?\d){5,16}\b/g, label: after('account', 'acct', 'a/c') },

  { type: 'SSN', form: /\b(?!000|666|9)\d{3}([- ])(?!00)\d\d\1(?!0000)\d{4}\b/g },
  { type: 'SSN', form: /\b\d{9}\b/g, label: after('ssn', 'social security') },
  { type: 'PASSPORT_NUMBER', form: /\b[A-Z]{0,2}\d{6,9}\b/g, label: after('passport') },
  {
    type: 'DRIVER_ID',
    form: /\b(?=[A-Z\d -]*\d{4})[A-Z\d][A-Z\d-]{4,18}\b/g,
    label: after("driv(?:er|ing)(?:'?s)? licen[cs]e", 'licen[cs]e', "driver'?s? id"),
  },
  {
    type: 'TAX_ID',
    form: /\b\d\d-?\d{7}\b/g,
    label: after(
      'ein',
      'tin',
      'itin',
      'tax',
      'taxpayer(?: identification)?',
      'tax identification',
      'employer identification',
    ),
  },
  {
    type: 'TAX_ID',
    form: /\b[A-Z]{2} ?[A-Z\d](?: ?[A-Z\d]){6,12}\b/g,
    label: after('vat', 'vat reg', 'vat registration'),
  },
  {
    type: 'MEDICARE_BENEFICIARY_ID',
    form: /\b[1-9][AC-HJKMNP-RT-Y][AC-HJKMNP-RT-Y\d]\d-?[AC-HJKMNP-RT-Y][AC-HJKMNP-RT-Y\d]\d-?[AC-HJKMNP-RT-Y]{2}\d\d\b/g,
  },
  { type: 'HEALTH_INSURANCE_CLAIM_NUMBER', form: /\b\d{3}-?\d\d-?\d{4}-?[A-Z]\d?\b/g },
  {
    type: 'UK_NATIONAL_INSURANCE_NUMBER',
    form: /\b[A-Z]{2} ?\d\d ?\d\d ?\d\d ?[A-D]\b/g,
    label: after('national insurance', 'ni'),
  },
  {
    type: 'UK_NATIONAL_INSURANCE_NUMBER',
    form: /\b(?!BG|GB|NK|KN|TN|NT|ZZ)[A-CEGHJ-PR-TW-Z][A-CEGHJ-NPR-TW-Z] ?\d\d ?\d\d ?\d\d ?[A-D]\b/g,
  },
  {
    type: 'UK_NATIONAL_HEALTH_SERVICE_NUMBER',
    form: /\b\d{3}([ -]?)\d{3}\1\d{4}\b/g,
    label: after('nhs', 'health service'),
    check: weighted([10, 9, 8, 7, 6, 5, 4, 3, 2, 1], 11),
  },
  {
    type: 'UK_UNIQUE_TAXPAYER_REFERENCE',
    form: /\b\d{5} ?\d{5}\b/g,
    label: after('utr', 'taxpayer reference', 'tax reference'),
  },
  {
    type: 'CA_SOCIAL_INSURANCE_NUMBER',
    form: /\b\d{3}([- ]?)\d{3}\1\d{3}\b/g,
    label: after('sin', 'social insurance'),
    check: luhn,
  },
  {
    type: 'CA_HEALTH_NUMBER',
    form: /\b\d{4}[- ]?\d{3}[- ]?\d{3}(?:[- ]?[A-Z]{2})?\b/g,
    label: after('health', 'health card', 'health insurance', 'ohip'),
  },
  { type: 'IN_AADHAAR', form: /\b[2-9]\d{3}([ -])\d{4}\1\d{4}\b(?!\1\d)/g, check: verhoeff },
  { type: 'IN_AADHAAR', form: /\b[2-9]\d{11}\b/g, label: after('aadhaar', 'aadhar', 'uid'), check: verhoeff },
  { type: 'IN_PERMANENT_ACCOUNT_NUMBER', form: /\b[A-Z]{3}[ABCFGHLJPT][A-Z]\d{4}[A-Z]\b/g },
  { type: 'IN_VOTER_NUMBER', form: /\b[A-Z]{3}\d{7}\b/g, label: after('voter', 'epic', 'voter id card') },
  { type: 'IN_NREGA', form: /\b[A-Z]{2}-\d\d-\d{3}-\d{3}-\d{3}\/\d{1,4}\b/g },

  { type: 'VEHICLE_IDENTIFICATION_NUMBER', form: /\b[A-HJ-NPR-Z\d]{17}\b/g, check: vehicleNumber },
  {
    type: 'VEHICLE_IDENTIFICATION_NUMBER',
    form: /\b[A-HJ-NPR-Z\d]{17}\b/g,
    label: after('vin', 'vehicle identification', 'chassis'),
  },
  { type: 'AWS_ACCESS_KEY', form: /\b(?:AKIA|ASIA)[A-Z\d]{16}\b/g },
  { type: 'AWS_SECRET_KEY', form: /(?<![\w/+=])[\w/+]{40}(?![\w/+=])/g, label: /secret\S*(?: access)?(?: key)?\W*$/i },
  { type: 'USERNAME', form: /\S{2,}/g, label: /(?:user ?name|user id|login(?: name)?)\s*[:=]\s*$/i },
  { type: 'PASSWORD', form: /\S{3,}/g, label: /(?:password|passwort|passcode|passphrase|pwd|\bpin)\s*[:=]\s*$/i },

  {
    type: 'DATE_OF_BIRTH',
    form: new RegExp(`\\b(?:${DATE})\\b`, 'g'),
    label: after('birth', 'birth ?date', 'birthday', 'date of birth', 'born', 'born on', 'd\\.?o\\.?b'),
  },
  { type: 'DATE_TIME', form: new RegExp(`\\b(?:${DATE})(?:${TIME})?(?!\\w)`, 'g') },
  { type: 'AGE', form: /\b1?\d?\d(?=[ -]years?[ -]old\b)|(?<=\b(?:[Aa]ged?|AGE)(?: ?:)?\s{1,3})1?\d?\d\b(?! ?%)/g },
  { type: 'GENDER', form: /\b(?:(?:fe)?male|non-binary|[MFX](?![\w']))\b/gi, label: after('sex', 'gender') },
  { type: 'GENDER', form: /(?<=\b(?:is|was|a|an|old) )(?:fe)?male\b/gi },
  {
    type: 'MARITAL_STATUS',
    form: /\b(?:single|married|divorced|widowed|separated|civil partnership)\b/gi,
    label: after('marital status', 'civil status', 'status'),
  },
  {
    type: 'NATIONALITY',
    form: /(?<!\p{L})\p{Lu}\p{L}+(?: \p{Lu}\p{L}+)?/gu,
    label: after('nationality', 'citizenship', 'citizen of'),
  },
  { type: 'NATIONALITY', form: /(?<!\p{L})\p{Lu}\p{Ll}+(?:an|ish|ese|ch|i|sh)(?= (?:citizen|national)\b)/gu },
  {
    type: 'ETHNICITY',
    form: /(?<!\p{L})\p{Lu}\p{L}+(?:[ -]\p{Lu}\p{L}+)?/gu,
    label: after('ethnicity', 'ethnic origin', 'ethnic group', 'race'),
  },
  { type: 'ADDRESS', form: new RegExp(ADDRESS, 'gu') },
  { type: 'ADDRESS', form: new RegExp(CONTINENTAL, 'gu') },
  { type: 'ADDRESS', form: /\bP\.? ?O\.? Box \d+\b/gi },
];

/** Everything that shows by its form or by the words in front of it; see `names.ts` for the rest. */
export const KINDS: readonly Kind[] = FORMS.map(({ form, label, ...kind }) => ({
  ...kind,
  form: withEdges(form),
  ...(label && { label: withEdges(label) }),
}));

/** Several names of the catalogue for one thing: whoever asks for any of them gets it. */
export const ALSO: Readonly<Record<string, readonly string[]>> = {
  IBAN: ['INTERNATIONAL_BANK_ACCOUNT_NUMBER', 'BANK_ACCOUNT_NUMBER'],
  UK_UNIQUE_TAXPAYER_REFERENCE: ['UK_TAXPAYER_REFERENCE'],
  DATE_OF_BIRTH: ['DATE_TIME'],
};

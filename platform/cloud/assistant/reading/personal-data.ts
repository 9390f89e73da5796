import type { Named } from './named';

const CARD = 'CREDIT_DEBIT_NUMBER,CREDIT_DEBIT_CVV,CREDIT_DEBIT_EXPIRY';
const ACCOUNT = 'BANK_ACCOUNT_NUMBER,BANK_ROUTING,SWIFT_CODE,IBAN,INTERNATIONAL_BANK_ACCOUNT_NUMBER';

/** For somebody who says "personal information": what names a person, reaches one, or opens an account. */
export const PERSONAL = `NAME,DATE_OF_BIRTH,EMAIL,PHONE,ADDRESS,${CARD},BANK_ACCOUNT_NUMBER,IBAN,INTERNATIONAL_BANK_ACCOUNT_NUMBER,SSN,PASSPORT_NUMBER,DRIVER_ID,TAX_ID`;

/** What the search for personal information can find, with the words that people have for it. The first that fits counts. */
const KINDS: readonly (readonly [values: string, says: string])[] = [
  [
    PERSONAL,
    String.raw`(?:personal|private|sensitive|identifying) (?:data|info\w*|details?|stuff|things?|parts?|content)|(?:every|any)thing (?:personal|private|sensitive)|(?:client|customer|patient|employee|student|tenant)s?['’]? (?:data|info\w*|details)|pii|anonym\w+`,
  ],
  ['EMAIL,PHONE,ADDRESS', String.raw`contact (?:details?|info\w*|data)`],
  ['URL', 'urls?|web ?address(?:es)?|links'],
  ['IP_ADDRESS', 'ips?(?:[- ]address(?:es)?)?'],
  ['MAC_ADDRESS', 'macs?(?:[- ]address(?:es)?)?'],
  ['EMAIL', 'e-?mails?(?: add?ress?(?:es)?)?|mail add?ress?(?:es)?|mails'],
  ['PHONE', '(?:(?:tele)?phone|telefon|tel|mobile|cell(?:phone)?|fax)s?(?: (?:numbers?|nos?|nrs?))?'],
  ['DATE_OF_BIRTH', 'birth ?dates?|dates? of birth|birthdays?|dobs?|when (?:they|he|she) (?:are|is|was|were) born'],
  ['ADDRESS', String.raw`(?:home |postal |street )?add?ress?(?:es)?|where (?:they|people|he|she) lives?|streets?`],
  [
    CARD,
    String.raw`(?:credit|debit|bank|payment) ?cards?(?: (?:numbers?|details?|data))?|card (?:numbers?|details?|data)`,
  ],
  ['IBAN,INTERNATIONAL_BANK_ACCOUNT_NUMBER', 'ibans?(?: numbers?)?'],
  [ACCOUNT, String.raw`(?:bank )?accounts?(?: (?:numbers?|details?|data))?|bank (?:details?|data|info\w*|numbers?)`],
  ['SSN', 'social security(?: numbers?)?|ssns?'],
  ['PASSPORT_NUMBER', 'passports?(?: (?:numbers?|nos?))?'],
  ['DRIVER_ID', String.raw`driv\w+['’]?s? licen[cs]es?(?: numbers?)?|licen[cs]e (?:numbers?|nos?|nrs?)`],
  ['HEALTH_INSURANCE_CLAIM_NUMBER', '(?:health )?insurance (?:claim )?(?:numbers?|nrs?|nos?|ids?)'],
  ['TAX_ID', 'tax (?:ids?|numbers?|payer numbers?)'],
  ['UK_NATIONAL_INSURANCE_NUMBER', 'national insurance(?: numbers?)?|ni numbers?'],
  ['UK_NATIONAL_HEALTH_SERVICE_NUMBER', 'nhs(?: numbers?)?'],
  ['VEHICLE_IDENTIFICATION_NUMBER', '(?:vehicle identification|chassis) numbers?|vins?'],
  ['USERNAME', 'user ?names?|logins?'],
  ['PASSWORD', 'passwords'],
  ['ETHNICITY', 'ethnicit(?:y|ies)'],
  ['GENDER', 'genders?|sex'],
  ['NATIONALITY', 'nationalit(?:y|ies)'],
  ['MARITAL_STATUS', 'marital status'],
  ['AGE', 'ages?'],
  ['DATE_TIME', 'dates?'],
  ['NAME', '(?:sur|last |first |full )?names?|who (?:it is|they are)'],
];
const SAYS = KINDS.map(([value, says]) => [value, new RegExp(String.raw`\b(?:${says})\b`, 'gi')] as const);

/** "Student numbers", "customer ids", but not "customer number 4471" or "all numbers" */
const OTHER_NUMBERS =
  /\b(?!(?:the|all|any|these|those|our|his|her|their|your|its|some|other|more|few)\b)[\p{L}-]{3,} (?:numbers?|ids?|codes?)\b(?! ?\S*\d)/giu;

/** Whether a text names numbers of a kind that no search finds. */
export const namesOtherNumbers = (text: string): boolean => {
  const known = dataIn(text);
  return [...text.matchAll(OTHER_NUMBERS)].some(
    ({ 0: all, index }) => !known.some(({ start, end }) => start < index + all.length && end > index),
  );
};

/** The kinds of personal information that a text speaks of, whatever it says about them. */
export function dataIn(text: string): Named[] {
  const found: Named[] = [];
  for (const [value, says] of SAYS)
    for (const { 0: all, index: start } of text.matchAll(says)) {
      const end = start + all.length;
      if (!found.some((other) => start < other.end && other.start < end)) found.push({ value, start, end });
    }
  return found;
}

import { splitExceptions } from './exceptions';

const CARD = 'CREDIT_DEBIT_NUMBER,CREDIT_DEBIT_CVV,CREDIT_DEBIT_EXPIRY';

/** What the search for personal information can find, with the words that people have for it. */
const KINDS: readonly (readonly [codes: string, says: RegExp])[] = [
  // "The name John Smith" and "a name" are one, not all.
  [
    'NAME',
    /(?<!\b(?:a|one|my|his|her|someone['’]s|somebody['’]s) |\p{Lu}\p{Ll}+['’]s )(?:\b|[Ss]ur)[Nn]ames?\b(?!(?<=name) of (?:my|an?|one)\b)(?! (?:of (?:(?:the )?(?:company|file)|\p{Lu})|["“\p{Lu}]))/u,
  ],
  ['DATE_OF_BIRTH', /\bbirth|\bborn\b/i],
  ['AGE', /\bages?\b/i],
  ['GENDER', /\bgenders?\b/i],
  ['NATIONALITY', /\bnationalit/i],
  ['MARITAL_STATUS', /\bmarital/i],
  ['DATE_TIME', /(?<!birth )\bdates?\b(?! of birth)/i],
  ['EMAIL', /\be-?mails?\b/i],
  ['PHONE', /\bphones?\b|\btelephones?\b|\bmobiles?\b|\bcell/i],
  ['ADDRESS', /(?<!mail |ip |mac |web )\baddress(?:es)?\b|\bwhere \w+ lives?\b/i],
  ['EMAIL,PHONE,ADDRESS', /\bcontact (?:detail|info|data)/i],
  ['URL', /\burls?\b|\bweb ?address|\blinks?\b/i],
  [CARD, /\bcredit|\bdebit|\b(?:bank|payment) cards?|\bcard (?:number|detail)/i],
  ['BANK_ACCOUNT_NUMBER,BANK_ROUTING,SWIFT_CODE', /\bbank|\baccount (?:number|detail)|\bfinancial/i],
  ['IBAN,INTERNATIONAL_BANK_ACCOUNT_NUMBER', /\bibans?\b|\bbank|\baccount (?:number|detail)|\bfinancial/i],
  ['SSN', /\bsocial security|\bssns?\b/i],
  ['PASSPORT_NUMBER', /\bpassports?\b/i],
  ['DRIVER_ID', /\bdriv\w+ licen[cs]e/i],
  ['TAX_ID', /\btax (?:id|number|payer)/i],
  ['UK_NATIONAL_INSURANCE_NUMBER', /\bnational insurance|\bni numbers?/i],
  ['UK_NATIONAL_HEALTH_SERVICE_NUMBER', /\bnhs\b/i],
  ['USERNAME', /\buser ?names?\b|\blogins?\b/i],
  ['PASSWORD', /\bpasswords? (?:in|inside|from) (?:the )?text/i],
  ['IP_ADDRESS', /\bip address/i],
  ['VEHICLE_IDENTIFICATION_NUMBER', /\bvehicle|\bchassis/i],
];

/** For somebody who says "personal information": what names a person, reaches one, or opens an account. */
const USUAL = `NAME,DATE_OF_BIRTH,EMAIL,PHONE,ADDRESS,${CARD},BANK_ACCOUNT_NUMBER,IBAN,INTERNATIONAL_BANK_ACCOUNT_NUMBER,SSN,PASSPORT_NUMBER,DRIVER_ID,TAX_ID`;

export function personalDataIn(text: string): string | undefined {
  const { wanted, kept } = splitExceptions(text);
  const isMeant =
    /\bpersonal|\bprivate|\bsensitive|\bpii\b|\bgdpr\b|\bdata protection|\banonym|\bidentif|\bdepersonal/i;
  const named = codesIn(wanted);
  const codes = named.length === 0 && isMeant.test(wanted) ? USUAL.split(',') : named;
  const spared = codesIn(kept);
  return [...new Set(codes)].filter((code) => !spared.includes(code)).join(',') || undefined;
}

/** "Ignore the dates", "addresses can stay", said beside a wish for others. */
export const sparesPersonalData = (text: string): boolean => codesIn(splitExceptions(`all, ${text}`).kept).length > 0;

const codesIn = (text: string): string[] => KINDS.flatMap(([names, says]) => (says.test(text) ? names.split(',') : []));

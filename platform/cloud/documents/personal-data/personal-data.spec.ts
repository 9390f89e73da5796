import { getBlockById } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { EnglishWords } from './english-words';
import { PersonalDataFinder } from './personal-data';

const words = await EnglishWords.load();
const found = (text: string): string[] =>
  new PersonalDataFinder(words).find(text).map(({ type, from, to }) => `${type} ${text.slice(from, to)}`);

/** Each kind once, as a form or a letter names it; the value follows the sign “=”. */
const KINDS: Readonly<Record<string, string>> = {
  NAME: 'Yesterday =Priya Raman= came',
  AGE: 'a =47= year old driver',
  DATE_TIME: 'Meeting on =2026-03-04 10:30=',
  DATE_OF_BIRTH: 'Date of birth: =12 March 1978=',
  GENDER: 'Gender: =Female=',
  NATIONALITY: 'Nationality: =Canadian=',
  ETHNICITY: 'Ethnicity: =Hispanic=',
  MARITAL_STATUS: 'Marital status: =married=',
  EMAIL: 'Email =angela.m@example.com=',
  PHONE: 'Phone =+1 (415) 555-2671=',
  ADDRESS: 'lives at =221 Baker Street, Springfield, IL 62704=',
  URL: 'see =https://example.com/people/angela=',
  CREDIT_DEBIT_NUMBER: 'Card =4111 1111 1111 1111=',
  CREDIT_DEBIT_CVV: 'CVV =123=',
  CREDIT_DEBIT_EXPIRY: 'Exp. =09/28=',
  BANK_ACCOUNT_NUMBER: 'Account number =123456789012=',
  BANK_ROUTING: 'Routing number =021000021=',
  SWIFT_CODE: 'SWIFT =DEUTDEFF=',
  IBAN: 'IBAN =DE89 3704 0044 0532 0130 00= BIC',
  INTERNATIONAL_BANK_ACCOUNT_NUMBER: 'IBAN =DE89370400440532013000=',
  SSN: 'SSN =123-45-6789=',
  PASSPORT_NUMBER: 'His passport number is =561234567=',
  DRIVER_ID: "Driver's license =D1234562=",
  TAX_ID: 'EIN =12-3456789=',
  MEDICARE_BENEFICIARY_ID: 'Medicare =1EG4-TE5-MK73=',
  HEALTH_INSURANCE_CLAIM_NUMBER: 'Claim =123-45-6789A=',
  UK_NATIONAL_INSURANCE_NUMBER: 'NI =AB 12 34 56 C=',
  UK_NATIONAL_HEALTH_SERVICE_NUMBER: 'NHS number =943 476 5919=',
  UK_TAXPAYER_REFERENCE: 'UTR =12345 67890=',
  UK_UNIQUE_TAXPAYER_REFERENCE: 'Taxpayer reference =1234567890=',
  CA_SOCIAL_INSURANCE_NUMBER: 'SIN =046 454 286=',
  CA_HEALTH_NUMBER: 'Health card =1234-567-897=',
  IN_AADHAAR: 'Aadhaar =2341 2341 2346=',
  IN_VOTER_NUMBER: 'Voter ID =ABC1234567=',
  IN_PERMANENT_ACCOUNT_NUMBER: 'PAN =ABCPE1234F=',
  IN_NREGA: 'NREGA =AB-12-345-678-901/23=',
  VEHICLE_IDENTIFICATION_NUMBER: 'VIN =1M8GDM9AXKP042788=',
  IP_ADDRESS: 'from =192.168.10.4=',
  MAC_ADDRESS: 'device =00:1A:2B:3C:4D:5E=',
  USERNAME: 'Username: =angela_m=',
  PASSWORD: 'Password: =hunter22=',
  AWS_ACCESS_KEY: 'AWS =AKIAIOSFODNN7EXAMPLE=',
  AWS_SECRET_KEY: 'Secret access key: =wJalrXUtnFEMI/K7MDENG/bPxRfiCYEXAMPLEKEY=',
};

describe('personal data', () => {
  it('is found in every kind of the catalogue', () => {
    const groups = getBlockById('extract-pii')?.parameters[0]?.piiGroups ?? [];
    expect(Object.keys(KINDS).sort()).toEqual(groups.flatMap((group) => group.types).sort());
    const missing = Object.entries(KINDS).filter(([type, sample]) => {
      const [before = '', value = '', after = ''] = sample.split('=');
      return !found(before + value + after).includes(`${type} ${value}`);
    });
    expect(missing).toEqual([]);
  });

  it('is told from numbers and words that look like it', () => {
    const text = `Order 4111 1111 1111 1112 of 60-16-13, version 1.2.3, IBAN DE00 3704 0044 0532 0130 00.
The Annual Report names George Washington University on page (2015) 248-254, 5 minutes down the road.`;
    expect(found(text)).toEqual([]);
  });

  it('makes a family name known that later stands alone', () => {
    expect(found('We met Sophie Laurent. Then Laurent left.')).toEqual(['NAME Sophie Laurent', 'NAME Laurent']);
  });

  it('takes the words above a value for its label', () => {
    const names = ['Employee'];
    const finder = new PersonalDataFinder(words);
    expect(finder.find('Okafor', () => names)).toEqual([{ type: 'NAME', from: 0, to: 6 }]);
    expect(finder.find('512345678', () => ['498765432', 'Passport number'])).toMatchObject([
      { type: 'PASSPORT_NUMBER' },
    ]);
  });
});

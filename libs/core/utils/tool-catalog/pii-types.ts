/*
 * Lists the kinds of personal data that can be picked, grouped under headings, with a code to
 * store and a label to show for each. Every group is written as pairs, which the helper splits
 * into two lists. ALL_PII_TYPES then runs through the groups from top to bottom and joins their
 * codes with commas, so moving a group or a pair changes that string too.
 */
import type { PiiTypeGroup } from '../models/block';

/**
 * Writing each code beside its label keeps the two lists equally long and in step. A code must not
 * contain a comma, because the joined string could then no longer be split back into the same
 * codes.
 */
function group(groupLabel: string, types: readonly (readonly [code: string, label: string])[]): PiiTypeGroup {
  // Position links the two lists: for 'Contact Details', types[1] is 'PHONE' and typeLabels[1] is
  // 'Phone Number'. Sorting or filtering one list alone would put labels on the wrong codes.
  return { groupLabel, types: types.map(([code]) => code), typeLabels: types.map(([, label]) => label) };
}

/** The codes are the cloud service's; settings store a choice in this order. */
export const PII_TYPE_GROUPS: readonly PiiTypeGroup[] = [
  group('Personal Identity', [
    ['NAME', 'Name'],
    ['AGE', 'Age'],
    ['DATE_TIME', 'Date/Time'],
    ['DATE_OF_BIRTH', 'Date of Birth'],
    ['GENDER', 'Gender'],
    ['NATIONALITY', 'Nationality'],
    ['ETHNICITY', 'Ethnicity'],
    ['MARITAL_STATUS', 'Marital Status'],
  ]),
  group('Contact Details', [
    ['EMAIL', 'Email Address'],
    ['PHONE', 'Phone Number'],
    ['ADDRESS', 'Physical Address'],
    ['URL', 'URL'],
  ]),
  group('Financial', [
    ['CREDIT_DEBIT_NUMBER', 'Credit/Debit Card Number'],
    ['CREDIT_DEBIT_CVV', 'Credit/Debit CVV'],
    ['CREDIT_DEBIT_EXPIRY', 'Credit/Debit Expiry'],
    ['BANK_ACCOUNT_NUMBER', 'Bank Account Number'],
    ['BANK_ROUTING', 'Bank Routing Number'],
    ['SWIFT_CODE', 'SWIFT Code'],
    ['IBAN', 'IBAN'],
    ['INTERNATIONAL_BANK_ACCOUNT_NUMBER', 'International Bank Account Number'],
  ]),
  group('Government ID', [
    ['SSN', 'Social Security Number'],
    ['PASSPORT_NUMBER', 'Passport Number'],
    ['DRIVER_ID', 'Driver License Number'],
    ['TAX_ID', 'Tax ID'],
    ['MEDICARE_BENEFICIARY_ID', 'Medicare Beneficiary ID'],
    ['HEALTH_INSURANCE_CLAIM_NUMBER', 'Health Insurance Claim Number'],
  ]),
  group('UK IDs', [
    ['UK_NATIONAL_INSURANCE_NUMBER', 'UK National Insurance Number'],
    ['UK_NATIONAL_HEALTH_SERVICE_NUMBER', 'UK NHS Number'],
    ['UK_TAXPAYER_REFERENCE', 'UK Taxpayer Reference'],
    ['UK_UNIQUE_TAXPAYER_REFERENCE', 'UK Unique Taxpayer Reference'],
  ]),
  group('Canadian IDs', [
    ['CA_SOCIAL_INSURANCE_NUMBER', 'Canadian Social Insurance Number'],
    ['CA_HEALTH_NUMBER', 'Canadian Health Number'],
  ]),
  group('Indian IDs', [
    ['IN_AADHAAR', 'Indian Aadhaar Number'],
    ['IN_VOTER_NUMBER', 'Indian Voter ID Number'],
    ['IN_PERMANENT_ACCOUNT_NUMBER', 'Indian PAN'],
    ['IN_NREGA', 'Indian NREGA Number'],
  ]),
  group('Vehicle & Network', [
    ['VEHICLE_IDENTIFICATION_NUMBER', 'Vehicle Identification Number'],
    ['IP_ADDRESS', 'IP Address'],
    ['MAC_ADDRESS', 'MAC Address'],
  ]),
  group('Credentials & Keys', [
    ['USERNAME', 'Username'],
    ['PASSWORD', 'Password'],
    ['AWS_ACCESS_KEY', 'AWS Access Key'],
    ['AWS_SECRET_KEY', 'AWS Secret Key'],
  ]),
];

/** Every code, in the form in which a step stores its choice. */
export const ALL_PII_TYPES = PII_TYPE_GROUPS.flatMap((group) => group.types).join(',');

/*
 * Checks how a long list of kinds is shortened, and when it isn't.
 */
import { expect, it } from 'vitest';
import { settingsInWords } from './settings-in-words';

it('names a few of very many kinds, and all of them to whoever asks for the settings', () => {
  const step = { params: [{ name: 'piiTypes', label: 'Types', type: 'string' }] };
  const kinds = 'NAME,AGE,GENDER,EMAIL,PHONE,ADDRESS,URL,SSN,IBAN,USERNAME,PASSWORD,IP_ADDRESS,MAC_ADDRESS,TAX_ID';
  const words = (piiTypes: string, isAsked = false): string => settingsInWords(step, { piiTypes }, isAsked);
  // Fourteen kinds exceed the limit of twelve, so four are named and 14 − 4 = 10 counted; the five
  // below stay whole.
  expect(words(kinds)).toBe('name, age, gender, email, and 10 more');
  expect(words(kinds, true)).toMatch(/^name, age, .*, tax id$/);
  expect(words('NAME,AGE,GENDER,EMAIL,PHONE')).toBe('name, age, gender, email, phone');
});

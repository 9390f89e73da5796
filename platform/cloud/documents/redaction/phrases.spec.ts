/*
 * Pins which spellings of a removed phrase cleanerOf blacks out in a text, and which look-alikes,
 * short numbers and dates stay as they are.
 */
import { describe, expect, it } from 'vitest';
import { cleanerOf } from './phrases';

describe('removed phrases', () => {
  it.each([
    ['Ellison,', 'Letter to ELLISON', 'Letter to █'],
    ['O’Neill', "O'Neill's house", "█'s house"],
    ['Müller', 'Frau Mu\u0308ller', 'Frau █'],
    ['Griffith', 'Gri\uFB03th and Griff\u00ADith', '█ and █'],
    ['Mary Ellison', 'Mary\u00A0 Ellison, Ellison', '█, Ellison'],
    ['Mary Ellison', 'Ellison', '█'],
    ['Lee', 'Lee, sleeping leeward', '█, sleeping leeward'],
    ['田中', '契約 田中様', '契約 █様'],
    ['العرب ي ة', 'اللغة العربية', 'اللغة █'],
    ['the context of it', 'text', 'text'],
    ['12', 'Page 12', 'Page 12'],
    ['2024', 'D:20240131', 'D:20240131'],
  ])('“%s” leaves “%s” as “%s”', (phrase, text, rest) => {
    // The second phrase is long enough for a pattern, so a cleaner exists even where '12' alone
    // would give undefined.
    expect(cleanerOf([phrase, 'something else'])?.(text)).toBe(rest);
  });
});

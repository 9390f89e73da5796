import { describe, expect, it } from 'vitest';
import { HiddenWords } from './hidden-words';
import { readSpelled, spelled } from './spelled-words';

describe('hidden words', () => {
  it.each([
    ['Mary Ellison', 'Letter to MARY\u00A0ELLISON, Ellison', 'Letter to █, Ellison'],
    ['Mary Ellison', 'Ellison', '█'],
    ['mary@ellison.org', 'mailto:mary%40ellison.org?subject=Rent', 'mailto:█?subject=Rent'],
    ['Jörg Müller', '{"name":"J\\u00f6rg M\\u00fcller"}', '{"name":"█"}'],
    ['Jörg Müller', 'To: J=C3=B6rg=\r\n M=C3=BC=\nller, alert("J\\xf6rg M\\xfcller")', 'To: █=\r\n█=\n█, alert("█")'],
    ['Mary Ellison', '<a x="Mary&#32;Ellison"/><b>Mary</b>\n <b>Ellison</b>', '<a x="█"/><b>█</b>\n <b>█</b>'],
    [
      'Mary Ellison',
      '<p><b>M</b>ary <span style="color:red">Ellison</span></p>',
      '<p><b>█</b>█<span style="color:red">█</span></p>',
    ],
    ['DE89370400440532013000', '<IBANID>DE89 3704 0044 0532 0130 00</IBANID>', '<IBANID>█</IBANID>'],
    ['Buyer', '<Buyer>the buyer</Buyer>', '<Buyer>the █</Buyer>'],
    ['Mary Ellison', 'Mary (something else) Ellison', '█'],
    ['the context of it', 'context', 'context'],
  ])('“%s” leaves “%s” as “%s”', (word, text, rest) => {
    const hidden = new HiddenWords(['something else', word]);
    expect(hidden.without(text)).toBe(rest);
    expect(hidden.isIn(rest)).toBe(false);
  });

  it('travel as places, in any script and length', () => {
    const words = ['a', 'Mary Ellison', '田中太郎 😀', 'x'.repeat(500)];
    const places = words.flatMap(spelled);
    expect(readSpelled(JSON.parse(JSON.stringify(places)) as typeof places)).toEqual(words);
  });
});

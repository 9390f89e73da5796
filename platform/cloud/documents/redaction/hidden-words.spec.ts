/*
 * Checks `HiddenWords` on strings as files may hold them, and sends words through `spelled` and
 * `readSpelled` and back.
 */
import { describe, expect, it } from 'vitest';
import { HiddenWords } from './hidden-words';
import { readSpelled, spelled } from './spelled-words';

describe('hidden words', () => {
  it.each([
    ['Mary Ellison', 'Letter to MARY\u00A0ELLISON, Ellison', 'Letter to █, Ellison'],
    ['Mary Ellison', 'Ellison', '█'],
    ['mary@ellison.org', 'mailto:mary%40ellison.org?subject=Rent', 'mailto:█?subject=Rent'],
    ['Jörg Müller', '{"name":"J\\u00f6rg M\\u00fcller"}', '{"name":"█"}'],
    ['Jörg Müller', 'alert("J\\xf6rg M\\xfcller")', 'alert("█")'],
    ['0761 5550302', 'tel:+497615550302', 'tel:+49█'],
    ['+49 (0)761 555-0302', 'tel:0761/5550302', 'tel:0█'],
    ['(212) 555-0187', 'https://wa.me/12125550187?text=Hi', 'https://wa.me/1█?text=Hi'],
    ['müller-söhne.de', 'https://www.xn--mller-shne-kcb9d.de/Kontakt', 'https://www.█/Kontakt'],
    ['Mary Ellison', 'Mary (something else) Ellison', '█'],
    ['the context of it', 'context', 'context'],
  ])('“%s” leaves “%s” as “%s”', (word, text, rest) => {
    // “something else” is hidden in each row too. So “Mary (something else) Ellison” first becomes
    // “Mary (█) Ellison”, whose letters are then just the name, and the whole text gives way to
    // one █.
    const hidden = new HiddenWords(['something else', word]);
    expect(hidden.without(text)).toBe(rest);
    expect(hidden.isIn(rest)).toBe(false);
  });

  it('travel as places, in any script and length', () => {
    const words = ['a', 'Mary Ellison', '田中太郎 😀', 'x'.repeat(500)];
    const places = words.flatMap(spelled);
    // The trip through JSON shows that places lose nothing when they are sent as text.
    expect(readSpelled(JSON.parse(JSON.stringify(places)) as typeof places)).toEqual(words);
  });
});

/*
 * Lets the installed English model read a drawn page again, with hand-made words that partly
 * contradict it, and checks both the mended texts and which words stay doubtful.
 */
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { checkedWords, isDoubtful } from './checked-words';
import { installedModel } from './languages';
import { flatPicture } from './picture-parts';

it('mends what two models agree on or its column tells, and doubts a number that nobody can read', async () => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="500" font-family="DejaVu Sans" font-size="44">
    <rect width="600" height="500" fill="#fff"/><text x="50" y="100">59.75</text><text x="50" y="200">12.40</text>
    <text x="50" y="300">11</text><text x="300" y="100">Registered</text>
    <rect x="50" y="370" width="130" height="30"/></svg>`;
  const picture = await flatPicture(sharp(Buffer.from(svg)).flatten());
  // “lI” becomes “11” before any reading: “12.40” and “38.16” stand 63 dots away, within four
  // heights of 37, and both are numbers.
  const words = ['59,79', '12.40', 'lI', '38.16'].map((text, index) => {
    const y0 = 65 + index * 100;
    const y1 = 102 + index * 100;
    return { text, x0: 50, y0, x1: text === 'lI' ? 105 : 185, y1, confidence: 96, line: String(index) };
  });
  // At 66 it is below CERTAIN. A second such word among these five would keep both from being read
  // again, as 3 * 2 is not below 5.
  words.push({ text: 'Registerad', x0: 300, y0: 60, x1: 560, y1: 112, confidence: 66, line: '4' });
  const model = await installedModel('english');
  const textsOf = async (marksDoubt: boolean): Promise<string[]> => {
    const checked = await checkedWords(words, { picture, dpi: 300, model, marksDoubt });
    // The question mark comes from the confidence, which falls from 96 to 84 for “38.16”.
    return checked.map((word) => (isDoubtful(word) ? `${word.text}?` : word.text));
  };
  expect(await textsOf(true)).toEqual(['59.75', '12.40', '11', '38.16?', 'Registered']);
  expect(await textsOf(false)).toEqual(['59.75', '12.40', '11', '38.16?', 'Registerad?']);
});

/*
 * Checks `decodeText` from both sides: texts whose letters tell their encoding must come back
 * unchanged, and doubtful ones must give undefined. `written` makes the bytes of the old
 * encodings, as `TextDecoder` only reads them and Node.js has no encoder for most.
 */
import { expect, it } from 'vitest';
import { decodeText } from './text-encoding';

/** Writes a text as old programs do, by asking the decoder for the bytes of each letter. */
function written(text: string, encoding: string): Uint8Array {
  const decoder = new TextDecoder(encoding);
  const bytes = new Map<string, readonly number[]>();
  // Both loops run downwards, so where several codes give the same letter the lowest is kept.
  // Single bytes come last and replace pairs.
  for (let second = 0xff; second >= 0x40; second -= 1)
    for (let first = 0xff; first >= 0x81; first -= 1)
      bytes.set(decoder.decode(Uint8Array.of(first, second)), [first, second]);
  for (let byte = 0xff; byte >= 0; byte -= 1) bytes.set(decoder.decode(Uint8Array.of(byte)), [byte]);
  // A letter that the encoding lacks is left out without an error.
  return Uint8Array.from(Array.from(text).flatMap((letter) => bytes.get(letter) ?? []));
}

it.each([
  ['windows-1252', 'Name;Ort\nMüller;Köln\nWeiß;Düsseldorf\n'],
  ['windows-1252', 'Nom;Ville\nLefèvre;Besançon\n'],
  ['windows-1252', 'NAME;ORT\nMÜLLER;KÖLN\nWEISS;DÜSSELDORF\n'],
  ['windows-1252', 'lunedì 8 dicembre\nmartedì 9 dicembre\nCittà del Vaticano\n'],
  ['windows-1252', '§ 5 Abs. 2'],
  ['windows-1252', 'Thickness;5 µm\nHeat;20 °C\n'],
  ['windows-1252', 'Sugar;½ cup\n'],
  ['windows-1250', 'Imię;Miasto\nŁukasz;Łódź\nŻaneta;Kraków\n'],
  ['iso-8859-2', 'Zażółć gęślą jaźń\nNie udało się otworzyć pliku\n'],
  ['windows-1251', 'Имя;Город\nИванов;Москва\n'],
  ['windows-1251', 'ИМЯ;ГОРОД\nИВАНОВ;МОСКВА\n'],
  ['koi8-r', 'Договор аренды\nАрендатор обязан вносить плату вовремя.\n'],
  ['windows-1253', 'Η αίτηση σας έχει εγκριθεί από την υπηρεσία.\n'],
  ['windows-1254', 'Ad;Şehir\nYıldız;İstanbul\n'],
  ['shift_jis', '氏名;住所\n山田太郎;東京都千代田区\n'],
  ['euc-jp', '請求書を送付いたしますので、ご確認ください。\n'],
  ['gb18030', '合同编号；甲方应当按时支付租金。\n'],
  ['big5', '請於收到發票後三十日內付款。\n'],
  ['euc-kr', '계약서를 확인하고 서명해 주세요.\n'],
  ['utf-8', 'Müller 東京\n'],
])('reads a text in %s', async (encoding, text) => {
  // `written` tries one and two bytes only, but “東” takes three in UTF-8.
  const bytes = encoding === 'utf-8' ? Buffer.from(text) : written(text, encoding);
  expect(await decodeText(bytes)).toBe(text);
});

it('keeps the signs that Windows has and Latin-1 has not', async () => {
  const bytes = Buffer.from('He said: \x93No \x96 it costs 5 \x80.\x94', 'latin1');
  expect(await decodeText(bytes)).toBe('He said: “No – it costs 5 €.”');
});

it('shows where something is missing in a text that was cut off', async () => {
  expect(await decodeText(Buffer.from('Müller, Köln, Weiß, Jürgen').subarray(0, -5))).toBe(
    'Müller, Köln, Weiß, J\uFFFD',
  );
});

it('isn’t held up by long lines, such as those of pictures within a page', async () => {
  // The long line is plain ASCII, so it is left out of the sample that is judged.
  const text = `${'A'.repeat(200_000)}\nMüller, Köln\n`;
  const start = process.cpuUsage();
  expect(await decodeText(Buffer.from(text, 'latin1'))).toBe(text);
  // Processor time in microseconds, so five seconds; waiting for other processes doesn't count.
  expect(process.cpuUsage(start).user).toBeLessThan(5_000_000);
});

it('doesn’t guess where letters may be others as well', async () => {
  // The byte of “ğ” is “ð” in windows-1252, so “Erdoðan” is a possible reading too.
  expect(await decodeText(written('Name;City\nErdoğan;Ankara\n', 'windows-1254'))).toBeUndefined();
  // “Noėl” looks likelier to the package.
  expect(await decodeText(written('Noël', 'windows-1252'))).toBeUndefined();
});

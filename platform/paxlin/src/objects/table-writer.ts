import { deflateSync } from 'node:zlib';
import { Dict, Name, Stream, dictOf, storedBytes } from './types';

/** Where each object has been written; inside object stream `container`, `offset` counts its objects. */
export type Places = Map<number, { offset: number; gen: number; container: number }>;

export function tableStream(places: Places, trailer: Dict): Stream {
  const numbers = [...places.keys()].sort((a, b) => a - b);
  const columns = 8;
  // Each row stores how it differs from the row above, which packs well; object 0 heads the list of free objects.
  const predicted = Buffer.alloc((numbers.length + 1) * (columns + 1));
  let above = [0, 0, 0, 0, 0, 0, 0, 0];
  let at = 0;
  for (const num of [0, ...numbers]) {
    const { offset, gen, container } = places.get(num) ?? { offset: 0, gen: 0xffff, container: -1 };
    const [kind, second, third] = container > 0 ? [2, container, offset] : [container + 1, offset, gen];
    const row = [
      kind,
      Math.floor(second / 0x1_0000_0000),
      second >>> 24,
      second >>> 16,
      second >>> 8,
      second,
      third >>> 8,
      third,
    ];
    predicted[at++] = 2;
    for (let i = 0; i < columns; i++) predicted[at++] = (row[i] ?? 0) - (above[i] ?? 0);
    above = row;
  }
  const data = storedBytes(deflateSync(predicted, { level: 4 }));
  const dict = dictOf({
    Type: Name.of('XRef'),
    W: [1, 5, 2],
    Index: ranges([0, ...numbers]).flatMap(({ first, count }) => [first, count]),
    Filter: Name.of('FlateDecode'),
    DecodeParms: dictOf({ Predictor: 12, Columns: columns }),
    Length: data.length,
  });
  return new Stream(new Dict([...dict, ...trailer]), data);
}

export function table(places: Places): string {
  const numbers = [0, ...[...places.keys()].sort((a, b) => a - b)];
  let text = 'xref\n';
  for (const { first, count } of ranges(numbers)) {
    text += `${first} ${count}\n`;
    for (let num = first; num < first + count; num++) {
      const place = places.get(num);
      text += place
        ? `${String(place.offset).padStart(10, '0')} ${String(place.gen).padStart(5, '0')} n \n`
        : '0000000000 65535 f \n';
    }
  }
  return text;
}

function ranges(numbers: number[]): { first: number; count: number }[] {
  const list: { first: number; count: number }[] = [];
  for (const num of numbers) {
    const last = list.at(-1);
    if (last && num === last.first + last.count) last.count++;
    else list.push({ first: num, count: 1 });
  }
  return list;
}

import { deflated } from './filters';
import { Dict, Name, Stream, dictOf } from './types';

/** The position of a written object; in an object stream, `offset` is its place among the stream's objects. */
interface Place {
  readonly offset: number;
  readonly gen: number;
  readonly container: number;
}

export type Places = Map<number, Place>;

/** In front of a row: its bytes are differences to the row above. */
const AS_ABOVE = 2;

export function tableStream(places: Places, trailer: Dict): Stream {
  const numbers = [...places.keys()].sort((a, b) => a - b);
  const columns = 8;
  // Differences between rows compress well. Object 0 must be listed as the first free object.
  const predicted = Buffer.alloc((numbers.length + 1) * (columns + 1));
  let above = [0, 0, 0, 0, 0, 0, 0, 0];
  let at = 0;
  for (const num of [0, ...numbers]) {
    const [kind, second, third] = fieldsOf(places.get(num));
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
    predicted[at++] = AS_ABOVE;
    for (let i = 0; i < columns; i++) predicted[at++] = (row[i] ?? 0) - (above[i] ?? 0);
    above = row;
  }
  const data = deflated(predicted);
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

/** An object's table entry: kind 0 is unused, 1 is in the file, 2 is in an object stream. */
function fieldsOf(place: Place | undefined): [kind: number, second: number, third: number] {
  if (!place) return [0, 0, 0xffff];
  return place.container > 0 ? [2, place.container, place.offset] : [1, place.offset, place.gen];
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

import type { PdfFile } from '../objects/pdf-file';
import { isName } from '../objects/types';
import type { Dict, PdfValue } from '../objects/types';
import type { Box } from '../pages/page-tree';

/** The size of arrow heads, in multiples of the line's width. */
const ROOM_FOR_LINE_ENDS = 10;
/** The size of the icon for notes and attachments, which doesn't depend on the annotation's own box. */
const NOTE_SIZE = 20;

export function statedBox(file: PdfFile, annotation: Dict): Box {
  return around(numbersIn(file, annotation.get('Rect')).slice(0, 4), 0);
}

/** The box around an annotation's shape. Some programs store a smaller one, which would cut the shape off. */
export function shapeBox(file: PdfFile, annotation: Dict): Box {
  const stated = statedBox(file, annotation);
  const isNote = ['Text', 'FileAttachment'].some((subtype) => isName(annotation.get('Subtype'), subtype));
  if (isNote) return [stated[0], stated[3] - NOTE_SIZE, stated[0] + NOTE_SIZE, stated[3]];
  const marked = numbersIn(file, annotation.get('QuadPoints'));
  if (marked.length >= 8) return around(marked, 0);
  const drawn = ['L', 'Vertices', 'InkList'].flatMap((key) => numbersIn(file, annotation.get(key)));
  if (drawn.length < 4) return stated;
  const width = file.number(file.dict(annotation.get('BS'))?.get('W')) ?? 1;
  return around(drawn, ROOM_FOR_LINE_ENDS * Math.max(1, width));
}

function around(points: readonly number[], margin: number): Box {
  let left = Infinity;
  let bottom = Infinity;
  let right = -Infinity;
  let top = -Infinity;
  for (let i = 0; i + 1 < points.length; i += 2) {
    const x = points[i] ?? 0;
    const y = points[i + 1] ?? 0;
    [left, right] = [Math.min(left, x - margin), Math.max(right, x + margin)];
    [bottom, top] = [Math.min(bottom, y - margin), Math.max(top, y + margin)];
  }
  return [left, bottom, right, top];
}

/** The numbers of a list and of the lists in it. */
function numbersIn(file: PdfFile, list: PdfValue | undefined): number[] {
  return (file.array(list) ?? []).flatMap((item) => {
    const inner = file.array(item)?.map((value) => file.number(value) ?? 0);
    return inner ?? [file.number(item) ?? 0];
  });
}

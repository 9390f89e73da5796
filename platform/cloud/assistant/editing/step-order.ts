import { isSearch } from '../draft';
import { chanceOf, stepsTo } from '../message';
import { SPLIT_IS_LAST } from '../notes';
import { PAGES_OF_WHAT } from '../questions';
import { isOfEachFile, isOfMergedFile } from '../reading/manner';
import type { Editing } from './editing';

/** Moves steps to where a message wants them. */
export function putInOrder(editing: Editing): void {
  const { message, draft } = editing;
  // The steps of a new workflow were added in that order.
  if (draft.lengthBefore === 0) return;
  const placeOf = (id: string): number => editing.order.placeOf(id) ?? 0;
  const wanted = new Set([...stepsTo('move', message), ...stepsTo('add', message).filter((id) => placeOf(id) < 0)]);
  for (const id of [...wanted].sort((a, b) => placeOf(b) - placeOf(a))) bringForward(editing, id, placeOf(id) < 0);
}

/** Before the step in front of it, or before all others; what is searched for goes along. */
function bringForward(editing: Editing, id: string, isFirst: boolean): void {
  const { draft, message } = editing;
  const own = isSearch(id) ? draft.ids.filter(isSearch) : [id];
  const at = draft.indexOf(own[0] ?? '');
  const stood = id in message.standing;
  // A new step may have found its place.
  if (at < 1 || (!stood && !isFirst && at < draft.length - 1)) return;
  for (const [index, each] of own.entries()) draft.move(draft.indexOf(each), (isFirst ? 0 : at - 1) + index);
  if (stood) editing.chance *= chanceOf(message, `move ${id}`);
}

/** Page 2 of each file is another one than page 2 of the merged document. */
export function placeBesideMerge(editing: Editing): void {
  const { draft, message, order } = editing;
  if (draft.newlyPaged.length === 0) return;
  const ofEach = isOfEachFile(message.text);
  const ofMerged = isOfMergedFile(message.text);
  const merge = order.placeOf('merge-pdfs') ?? (draft.lengthBefore === 0 ? Infinity : 0);
  const pages = Math.min(...draft.newlyPaged.map((at) => order.placeOf(draft.ids[at] ?? '') ?? 0));
  const isOfEach = !ofMerged && (ofEach || pages < merge || draft.hasPagesBeforeMerge);
  // "Merge them, then take out the first page" says it as well.
  const isClear = ofMerged !== ofEach || (order.isExplicit && order.placeOf('merge-pdfs') !== undefined);
  if (!isOfEach && !isClear) editing.ask(PAGES_OF_WHAT);
  const isBehind = (at: number): boolean => at > draft.indexOf('merge-pdfs');
  const paged = isOfEach ? draft.newlyPaged : draft.newlyPaged.toReversed();
  for (const at of paged) if (isBehind(at) === isOfEach) draft.move(at, draft.indexOf('merge-pdfs'));
  if (isOfEach && ofEach && draft.newlyPaged.some(isBehind)) {
    editing.told.push(SPLIT_IS_LAST);
    editing.drop('split-pdf');
  }
}

/*
 * Prepares input values for two review components from one list of sample file names. Both scenes
 * use the same helper, one for the named files alone and one for 28 files.
 */
import type { MergeOrderReviewComponent, ReviewModalComponent } from '../index';
import type { Inputs } from './scenes';

const NAMES: readonly (readonly [string, number])[] = [
  ['2031-09 Statement.pdf', 1_258_291],
  ['請求書_九月分_株式会社みどり製作所.pdf', 393_216],
  ['Lease agreement Harbour Street 14–18, second floor, signed by both parties.pdf', 13_212_057],
  ['Cover letter.docx', 49_152],
  ['Floor plan.png', 5_242_880],
  ['Inventory.dat', 512],
  ['Zeugnis Öztürk.pdf', 207_872],
];
const files = (count: number) =>
  Array.from({ length: count }, (_, i) => {
    // Beyond the seven names, annexes are numbered from 1: index 7 gives "Annex 1.pdf", index 27
    // "Annex 21.pdf".
    const [fileName, sizeBytes] = NAMES[i] ?? [`Annex ${i - NAMES.length + 1}.pdf`, 90_112];
    return { filePath: `/tmp/${fileName}`, fileName, sizeBytes, extension: '', included: true };
  });

export const REVIEW_SCENE: Inputs<ReviewModalComponent> = {
  stepIndex: 1,
  stepName: 'Optimize PDF',
  stepCount: 3,
  files: files(NAMES.length),
};
export const ORDER_SCENE: Inputs<MergeOrderReviewComponent> = { files: files(28) };

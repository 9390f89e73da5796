/*
 * Prints the likeliest readings of each text, given the steps that stand before it, once prepare
 * has finished.
 */
import { prepare, read } from '../meaning/reader';
import { standingIn } from '../meaning/standing';
export async function look(texts: [string, string?][]) {
  await prepare();
  for (const [said, before = ''] of texts) {
    // Sorting comes first because the filter goes by rank: the best two stay however weak, others
    // only above 0.05, seven at most. Scores of 0.60, 0.04 and 0.03 leave the first two.
    const all = [...read(said, standingIn(before))]
      .sort((a, b) => b[1] - a[1])
      .filter(([, c], i) => c > 0.05 || i < 2)
      .slice(0, 7);
    console.log(`[${before}] ${said}\n    ${all.map(([l, c]) => `${l} ${c.toFixed(2)}`).join(' | ')}`);
  }
}

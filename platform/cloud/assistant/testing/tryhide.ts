/*
 * Prints how the reader takes each text, given the steps that stand before it, where redaction is
 * concerned: the score for adding or changing that step, the chosen finder with its chance, and
 * the values found for two steps.
 */
import { prepare, read, valuesFor } from '../meaning/reader';
import { standingIn } from '../meaning/standing';
import { choiceOf } from '../message';
export async function look(texts: [string, string?][]) {
  await prepare();
  for (const [said, before = ''] of texts) {
    const standing = standingIn(before);
    const readings = read(said, standing);
    const c = choiceOf({ readings }, 'redact-pdf finder');
    const v = ['extract-pii', 'extract-text-bounding-boxes'].map((id) => {
      const r = valuesFor(id, said, standing);
      // Values of one slot are joined by "+", slots by "|", and a slot that is gone gets "not ":
      // values a and b in such a slot print as "not a+b".
      return `${r.found.map((f) => (f.slot.isGone ? 'not ' : '') + f.values.join('+')).join('|')} (${r.chance.toFixed(2)})`;
    });
    // The score for changing the step counts only where there is none for adding it; with neither,
    // 0.00 is printed.
    console.log(
      `[${before}] ${said}\n    add ${(readings.get('add redact-pdf') ?? readings.get('change redact-pdf') ?? 0).toFixed(2)} ${c.value} ${c.chance.toFixed(2)}  pii: ${v[0]}  words: ${v[1]}`,
    );
  }
}

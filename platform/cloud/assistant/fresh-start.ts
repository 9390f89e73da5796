import { LIKELY, SURE } from './certainty';
import { read, spokenParts } from './meaning/reader';
import type { Readings } from './meaning/reader';
import { idsIn } from './meaning/standing';
import type { Standing } from './meaning/standing';

type Reading = readonly [label: string, chance: number];

/** "Forget it, start over" */
const NOT_AT_ALL: Reading = ['never-mind', 0];
/** Whoever wants the old steps gone says so soon. */
const MOST_PARTS = 4;

/** Whether a new workflow is wanted, or the old steps gone: "forget it all" comes before what shall be there instead. */
export function freshStartIn(text: string, standing: Standing, readings: Readings): Reading | undefined {
  const chanceOfNew = readings.get('new') ?? 0;
  if (chanceOfNew > SURE) return ['new', chanceOfNew];
  const parts = idsIn(standing).length > 0 ? spokenParts(text, standing).slice(0, MOST_PARTS) : [];
  const beginnings = parts.map(({ end }) => read(text.slice(0, end), standing));
  const chance = Math.max(...[readings, ...beginnings].map((each) => each.get('clear') ?? 0));
  // The steps that go are shown first.
  return chance > LIKELY ? ['clear', chance] : undefined;
}

/** What is said beside a fresh start, read with and without the old steps: what stood can be wanted again. */
export function readAfresh(readings: Readings, alone: Readings, fresh: Reading): Readings {
  const added = [...readings].filter(([label, chance]) => label.startsWith('add ') && chance > (alone.get(label) ?? 0));
  return new Map([...alone, ...added, fresh, NOT_AT_ALL]);
}

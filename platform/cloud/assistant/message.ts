import { DOUBTFUL, LIKELY, SURE } from './certainty';
import type { Readings } from './meaning/reader';
import type { Standing } from './meaning/standing';

/** What was read in a message. */
export interface Message {
  readonly text: string;
  /** Questions that it answers already. */
  readonly settled: readonly string[];
  readonly readings: Readings;
  /** Whether it was typed while a question was open. */
  readonly isReply: boolean;
  /** What stood when it was written. */
  readonly standing: Standing;
}

/** What moves goes further ahead. */
type Deed = 'add' | 'change' | 'move' | 'remove';

export const chanceOf = ({ readings }: Pick<Message, 'readings'>, label: string): number => readings.get(label) ?? 0;

/** How likely it is that a step is spoken of as one that shall be there. */
export const chanceToStay = (message: Pick<Message, 'readings'>, id: string): number =>
  Math.max(chanceOf(message, `add ${id}`), chanceOf(message, `change ${id}`));

/** Which of its few values a setting gets, such as "rotate-pdf amount": at most one is meant, and "" stands for none. */
export function choiceOf(
  { readings }: Pick<Message, 'readings'>,
  setting: string,
): { readonly value: string; readonly chance: number } {
  const own = [...readings].filter(([label]) => label.startsWith(`${setting}=`));
  const options = ['', ...own.map(([label]) => label)].map((only) => ({
    value: only.slice(setting.length + 1),
    chance: own.reduce((all, [label, chance]) => all * (label === only ? chance : 1 - chance), 1),
  }));
  const sum = options.reduce((all, { chance }) => all + chance, 0);
  const { value, chance } = options.reduce((best, each) => (each.chance > best.chance ? each : best));
  return { value, chance: chance / (sum || 1) };
}

/** Whoever may want something hidden is asked, and no page goes that may be wanted. */
const leastFor = (deed: Deed, id: string): number =>
  deed !== 'add' ? LIKELY : id === 'redact-pdf' ? DOUBTFUL : id === 'delete-pages' ? SURE : LIKELY;

/** The steps that shall be added, changed or taken out. Nobody wants a step both changed and gone. */
export const stepsTo = (deed: Deed, message: Pick<Message, 'readings'>): string[] =>
  [...message.readings].flatMap(([label, chance]) => {
    const [own, id = ''] = label.split(' ');
    const other = deed === 'remove' ? chanceToStay(message, id) : chanceOf(message, `remove ${id}`);
    return own === deed && chance > leastFor(deed, id) && chance >= other ? id : [];
  });

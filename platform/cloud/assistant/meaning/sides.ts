const DEED = /^(add|change|remove) (\S+)/;

/** Whether a label is about a step, rather than a topic or the workflow. */
export const isDeed = (label: string): boolean => DEED.test(label);

/** Tells of a label: 1 where an example has it, -1 where it hasn't, and 0 where it says nothing about it. */
type Side = (own: readonly string[], standing: readonly string[]) => -1 | 0 | 1;

export function sideOf(label: string): Side {
  const [, deed, step = ''] = DEED.exec(label) ?? [];
  // Only a step that stands can be changed, and only one that doesn’t can be added.
  if (deed) return (own, standing) => (own.includes(label) ? 1 : standing.includes(step) === (deed !== 'add') ? -1 : 0);
  // What others may do with a locked document is said or not only where a lock is wanted.
  const [, subject] = /^(\S+-\S+) \S/.exec(label) ?? [];
  return (own) => (own.includes(label) ? 1 : !subject || own.some((other) => other.endsWith(` ${subject}`)) ? -1 : 0);
}

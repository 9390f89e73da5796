import { STEP_ROWS } from '../steps';
import type { StepRow } from '../steps';
import type { Slot } from './values';

/** What steps have in their settings, by step and setting; each step has an entry of its own as well. */
export type Standing = Readonly<Record<string, string>>;

const STEP = new RegExp(`, (?=(?:${STEP_ROWS.map(({ id }) => id).join('|')})\\b)`);
/** "Rotate-pdf amount=90, merge-pdfs" */
export function standingIn(steps = ''): Standing {
  const entries = steps.split(STEP).flatMap((step) => {
    const [id = '', ...settings] = step.split(/ (?=\w+=)/);
    return [[id, ''], ...settings.map((setting) => `${id} ${setting}`.split(/=(.*)/s))];
  });
  return Object.fromEntries(entries.filter(([name]) => name)) as Standing;
}

export const idsIn = (standing: Standing): string[] => Object.keys(standing).filter((name) => !name.includes(' '));

/** What typed values can be for in a step; only a list that stands can lose some. */
export const slotsOf = ({ id, takes = {}, lists = [] }: StepRow, standing: Standing): Slot[] =>
  Object.entries(takes).flatMap(([setting, kind]) => {
    const slot = { name: `${id} ${setting}`, kind, isList: lists.includes(setting), isGone: false };
    return slot.isList && standing[slot.name] ? [slot, { ...slot, isGone: true }] : [slot];
  });

/** What a workflow or a folder shall be called. */
export const NAME: Slot = { name: 'workflow name', kind: 'phrase', isList: false, isGone: false };

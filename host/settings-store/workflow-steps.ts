import * as z from 'zod';

/** A record, since a schema with named keys would change the order of the keys. */
const record = z.record(z.string(), z.unknown());
const list = z.array(z.unknown());

export interface StoredStep {
  readonly blockMethod: unknown;
  readonly parameterValues: Readonly<Record<string, unknown>>;
}

/** Changes the settings of all steps, one workflow at a time; anything that is no step stays unchanged. */
export function mapSteps(
  workflows: unknown,
  change: (steps: StoredStep[], workflow: unknown) => StoredStep['parameterValues'][],
): unknown {
  if (!Array.isArray(workflows)) return workflows;
  return workflows.map((entry: unknown) => {
    const { data: workflow } = record.safeParse(entry);
    const { data: document } = record.safeParse(workflow?.['document']);
    const { data: steps } = list.safeParse(document?.['steps']);
    if (!steps) return entry;
    const found = steps.flatMap((entry, place) => {
      const { data: step } = record.safeParse(entry);
      const { data: parameterValues } = record.safeParse(step?.['parameterValues']);
      return parameterValues ? [{ place, step, blockMethod: step?.['blockMethod'], parameterValues }] : [];
    });
    const changed = change(found, workflow?.['id']);
    found.forEach(({ place, step }, nth) => {
      steps[place] = { ...step, parameterValues: changed[nth] };
    });
    return { ...workflow, document: { ...document, steps } };
  });
}

export function workflowIdsIn(workflows: unknown): Set<unknown> {
  const entries = Array.isArray(workflows) ? workflows : [];
  return new Set(entries.map((entry) => record.safeParse(entry).data?.['id']));
}

/**
 * Finds for each step the one that it was before, although steps have no ids. Undefined when two steps are possible,
 * since a password must not get into the wrong step. `looksOf` describes a step as a person sees it.
 */
export function findOrigins(
  steps: readonly StoredStep[],
  before: readonly StoredStep[],
  looksOf: (step: StoredStep) => string,
): (StoredStep | undefined)[] {
  return steps.map((step) => {
    const ofKind = ({ blockMethod }: StoredStep): boolean => blockMethod === step.blockMethod;
    const now = steps.filter(ofKind);
    const were = before.filter(ofKind);
    const looksNow = now.map(looksOf);
    const looksBefore = were.map(looksOf);
    const stayed = (looks: string, nth: number): boolean => looks === looksBefore[nth] || !looksBefore.includes(looks);
    if (now.length === were.length && looksNow.every(stayed)) return were[now.indexOf(step)];

    const looks = looksOf(step);
    const isOne = (all: readonly string[]): boolean => all.filter((other) => other === looks).length === 1;
    return isOne(looksNow) && isOne(looksBefore) ? were[looksBefore.indexOf(looks)] : undefined;
  });
}

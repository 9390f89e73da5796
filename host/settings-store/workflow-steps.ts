import * as z from 'zod';

/** A record, since a schema with named keys would change the order of the keys. */
const record = z.record(z.string(), z.unknown());
const list = z.array(z.unknown());

type StepSettings = Readonly<Record<string, unknown>>;

/** Changes the settings of all steps; anything that is no step stays unchanged. */
export function mapSteps(workflows: unknown, change: (settings: StepSettings) => StepSettings): unknown {
  if (!Array.isArray(workflows)) return workflows;
  return workflows.map((entry: unknown) => {
    const { data: workflow } = record.safeParse(entry);
    const { data: document } = record.safeParse(workflow?.['document']);
    const { data: steps } = list.safeParse(document?.['steps']);
    if (!steps) return entry;
    const changed = steps.map((one) => {
      const { data: step } = record.safeParse(one);
      const { data: settings } = record.safeParse(step?.['parameterValues']);
      return settings ? { ...step, parameterValues: change(settings) } : one;
    });
    return { ...workflow, document: { ...document, steps: changed } };
  });
}

export function workflowIdsIn(workflows: unknown): Set<unknown> {
  const entries = Array.isArray(workflows) ? workflows : [];
  return new Set(entries.map((entry) => record.safeParse(entry).data?.['id']));
}

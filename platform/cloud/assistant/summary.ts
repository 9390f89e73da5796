import { readSnapshot, recordsIn } from './assistant-request';

/** A tool call with what the application answered. */
export interface Outcome {
  tool: string;
  input: Record<string, unknown>;
  value: Record<string, unknown>;
}

/** What the calls of one answer led to, in Markdown. */
export function summaryOf(outcomes: Outcome[]): string {
  const failures = outcomes.flatMap(({ value }) =>
    typeof value.error === 'string' ? [`That did not work: ${value.error}`] : [],
  );
  const workflow = outcomes.map(({ value }) => readSnapshot(value)).findLast((snapshot) => snapshot !== undefined);
  const others = outcomes.flatMap(({ tool, value }) => {
    const line = value.error === undefined && LINES[tool]?.(value);
    return line ? [line] : [];
  });
  return [...(workflow ? [describeWorkflow(workflow)] : []), ...others, ...failures].join('\n\n') || 'Done.';
}

const LINES: Record<string, (value: Record<string, unknown>) => string> = {
  save_workflow: ({ name }) => `“${show(name)}” is saved.`,
  run_workflow: ({ status, succeeded, failed, skipped, outputFolder }) => {
    if (status === 'cancelled') return 'The run was cancelled.';
    const counts = [
      `${show(succeeded)} succeeded`,
      `${show(failed)} failed`,
      ...(skipped ? [`${show(skipped)} skipped`] : []),
    ];
    const results = succeeded === 0 ? 'Nothing was saved.' : `The results are in ${show(outputFolder)}.`;
    return `The run has ended: ${counts.join(', ')}. ${results}`;
  },
  list_source_files: ({ fileCount, sourceFolder, files }) => {
    const names = Array.isArray(files) ? files.slice(0, 10).map((name) => `- ${show(name)}`) : [];
    return [`There are ${show(fileCount)} files in ${show(sourceFolder)}.`, names.join('\n')].join('\n\n').trim();
  },
  explain_workflow: ({ name, summary, steps }) => {
    if (typeof summary === 'string') return summary;
    const lines = recordsIn(steps).map(
      (step) => `${show(step.position)}. ${show(step.name)} (${show(step.parameters)})`,
    );
    return `“${show(name)}” does this:\n\n${lines.join('\n')}`;
  },
  get_run_log: ({ message, events, log }) => {
    if (typeof message === 'string') return message;
    const errors = Array.isArray(events)
      ? recordsIn(events)
          .filter(({ error }) => error)
          .map((event) => `- ${show(event.stepName)}: ${show(event.error)}`)
      : show(log)
          .split('\n')
          .filter((line) => /error|fail/i.test(line))
          .slice(-5)
          .map((line) => `- ${line.trim()}`);
    return errors.length > 0
      ? `The last run had these problems:\n\n${errors.join('\n')}`
      : 'The log of the last run shows no problem.';
  },
  create_results_folder: ({ destFolder }) => `Results now go to ${show(destFolder)}.`,
};

function describeWorkflow({ name, steps, validationIssues }: NonNullable<ReturnType<typeof readSnapshot>>): string {
  if (steps.length === 0) return `“${name}” has no steps yet.`;
  const list = steps.map((step) => `${step.index + 1}. ${step.blockName}`).join('\n');
  const issues = validationIssues.map((issue) => `- ${issue.message}`).join('\n');
  return `“${name}” now has these steps:\n\n${list}${issues && `\n\nStill to look at:\n\n${issues}`}`;
}

function show(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}

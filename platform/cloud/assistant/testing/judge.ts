import { Rehearsal, stepsIn } from './rehearsal';
import type { Outcome, Scene } from './rehearsal';

/** What somebody types, and what a person would accept as the answer to it. */
export interface PlainRequest extends Scene {
  /** Several messages are separated by " // "; only the last one is judged. */
  readonly said: string;
  /**
   * The steps afterwards, in their order. Settings that are named have to be so ("language=" for none), others are free.
   * A list holds what is right as well. Left out: as they were.
   */
  readonly steps?: string | readonly string[];
  /** The workflow runs; otherwise it must not. */
  readonly runs?: true;
  /** The assistant asks before it does anything. */
  readonly asks?: true;
  /** What the answer has to name, each in words of its own. */
  readonly says?: RegExp | readonly RegExp[];
  /** What must stand neither in the answer nor among the steps. */
  readonly never?: RegExp;
}

/** What is wrong with the answer to a request, beside what came of it. */
export async function judge(request: PlainRequest): Promise<{ outcome: Outcome; faults: string[] }> {
  const rehearsal = new Rehearsal(request);
  const messages = request.said.split(' // ');
  const last = messages.pop() ?? '';
  let before = new Rehearsal(request).steps();
  for (const message of messages) before = (await rehearsal.say(message)).steps;
  const outcome = await rehearsal.say(last);
  const { steps, calls, said } = outcome;
  const { runs = false, asks = false, never } = request;
  const expected = [request.steps ?? before].flat();
  const hasRun = calls.includes('run_workflow');
  const says = [request.says ?? []].flat();
  const faults = [
    ...(expected.some((each) => fits(steps, each)) ? [] : [`steps are “${steps}”, not “${expected.join('” or “')}”`]),
    ...(hasRun === runs ? [] : [hasRun ? 'it ran' : 'it didn’t run']),
    ...(!asks || /\?/.test(said) ? [] : ['it asked nothing']),
    ...says.flatMap((each) => (each.test(said) ? [] : [`the answer doesn’t say ${String(each)}`])),
    ...(never?.test(`${steps}\n${said}`) ? [`there is ${String(never)}`] : []),
    ...(outcome.isEdited ? outcome.faults : []),
    ...(rehearsal.passwords().some((password) => said.includes(password)) ? ['the answer repeats a password'] : []),
  ];
  return { outcome, faults };
}

function fits(steps: string, expected: string): boolean {
  const [own, wanted] = [steps, expected].map(stepsIn);
  return (
    own?.length === wanted?.length &&
    own?.every((step, index) => {
      const [id, ...settings] = (wanted?.[index] ?? '').split(/ (?=\w+=)/);
      const [ownId, ...ownSettings] = step.split(/ (?=\w+=)/);
      return (
        id === ownId &&
        settings.every((setting) =>
          setting.endsWith('=')
            ? !ownSettings.some((each) => each.startsWith(setting) && each !== setting)
            : ownSettings.includes(setting),
        )
      );
    }) === true
  );
}

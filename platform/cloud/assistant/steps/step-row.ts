/** A step's settings, as its block names them. All values are text. */
export type Values = Readonly<Record<string, string>>;

/** One step of the catalogue: what people call it, how they ask for it, and how they say its settings. */
export interface StepRow {
  /** Of the block that the application declares. */
  readonly id: string;
  /** For the name of a new workflow, "Compress and merge"; empty for a step that only helps another. */
  readonly title: string;
  /** What it does, after the step's name: "makes the text searchable". */
  readonly does: string;
  /** What people call the step itself: "the compression". */
  readonly called: string;
  /** A subject of several steps, and how people mention it without a wish: the step they asked for is meant. */
  readonly topic?: string;
  readonly mentions?: string;
  /** Phrases that ask for what the step does. */
  readonly says?: string;
  /** Complaints that the step would mend; a "not" in front of these changes nothing. */
  readonly complaints?: string;
  /** The settings that a text gives, and no others. Some build on those that the step has already. */
  readonly read?: (text: string, standing?: Values) => Values;
  /** Settings for a wish that names none; the bare name of the step leaves the block's own. */
  readonly usual?: Values;
  /** Settings of a new step, where the block's own would surprise; what a wish names counts more. */
  readonly initial?: Values;
  /** The setting that is a list: it grows when somebody names more, unless they want only that. */
  readonly list?: string;
  /** Steps that differ in this setting stand side by side, and several values of it make several steps. */
  readonly key?: string;
}

/** The first value whose pattern fits, as the setting `name`. */
export function choose(name: string, text: string, table: readonly (readonly [value: string, says: RegExp])[]): Values {
  const wanted = withoutRejected(text);
  return only(name, table.find(([, says]) => says.test(wanted))?.[0]);
}

/** "Excel, not Word" and "French instead of English" want the first. */
export const withoutRejected = (text: string): string =>
  text.replace(
    /\b(?:not|instead of|rather than|than(?<=\brather\b.{0,40}than)|from) (?!so |too |\w )(?:an? |the |in |as )?[\w°]+/gi,
    '',
  );

export const only = (name: string, value: string | undefined): Values => (value ? { [name]: value } : {});

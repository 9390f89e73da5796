/** Why an attempt to start a run failed, as reported in the `RunBlocked` event. */
export type BlockedReason =
  | 'double_start'
  | 'source_missing'
  | 'dest_missing'
  | 'not_signed_in'
  | 'no_api_url'
  | 'no_supported_files'
  | 'validation_failed'
  | 'choices_pending';

/** Details for analytics. They are numbers only, so that no names are reported. */
export type RefusalCounts = Readonly<Record<string, number>>;

interface RefusalDetails {
  /** Shown with the workflow like the result of a run; without it nothing is shown there. */
  readonly sentence?: string;
  /** For the person, where the page doesn't show why. */
  readonly toast?: string | undefined;
  readonly counts?: RefusalCounts;
}

/** Thrown to end an attempt to start a run. */
export class RunRefusal extends Error {
  constructor(
    readonly reason: BlockedReason,
    readonly details: RefusalDetails = {},
  ) {
    super(reason);
  }
}

export const RUN_REFUSALS = {
  signedOut: 'Sign in to run this workflow.',
  noApiUrl: 'No API URL set. Set it in Settings before running.',
  noFiles: 'No supported files found in the source folder.',
  filesGone: 'Those files are no longer in the documents folder.',
  rowsGone: 'Those rows are no longer in the data file.',
  failed: "Couldn't start the run. Try again.",
  /** For a workflow that isn't on the page any more. */
  needsAnswer: 'It has a question first. Open it and run it again.',
} as const;

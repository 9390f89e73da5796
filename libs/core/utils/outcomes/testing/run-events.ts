/*
 * Builds run events for the specs with as few arguments as possible. The helpers leave out the
 * time, and withTimes adds it at the end, the same for each event, so only the order in the list
 * tells which came first.
 */
import type { FileCompletedEvent, RunEvent, StepFailedEvent } from '../../models/run-event';

/**
 * The conditional type applies Omit to each event type in turn; Omit on the whole union would keep
 * only the fields they share.
 */
type Untimed<Event> = Event extends RunEvent ? Omit<Event, 'timestampUtc'> : never;
export type NewEvent = Untimed<RunEvent>;

export const at = (fileIndex: number, stepIndex = 0, stepName = 'OCR') => ({
  fileIndex,
  stepIndex,
  stepName,
  blockId: 'ocr-pdf',
});

/**
 * Indices follow the order of the names, from 0.
 */
export const started = (...fileNames: string[]): NewEvent[] =>
  fileNames.map((fileName, fileIndex) => ({ type: 'fileStarted', fileIndex, fileName }));

/**
 * `more` is spread last, so it can replace the step and file index as well.
 */
export const failed = (fileIndex: number, more: Partial<StepFailedEvent> = {}): NewEvent => ({
  type: 'stepFailed',
  ...at(fileIndex),
  error: 'Broke',
  failureKind: 'cloud_api',
  reasonId: 'ostrel-failed',
  ...more,
});

export const nothingToRedact = (fileIndex: number): NewEvent =>
  failed(fileIndex, { failureKind: 'input_unusable', reasonId: 'nothing-to-redact' });

export const declined = (fileIndex: number): NewEvent => ({
  type: 'stepSkipped',
  ...at(fileIndex),
  reason: 'Can’t open Word files',
  reasonKind: 'unsupported_format',
  reasonId: 'format-not-supported',
});

/** Saved, unless it is told otherwise. */
export const ended = (fileIndex: number, more: Partial<FileCompletedEvent> = {}): NewEvent => ({
  type: 'fileCompleted',
  fileIndex,
  // Results have no ending before they are saved.
  fileName: `result ${fileIndex}`,
  success: true,
  outputPaths: [`/out/${fileIndex}.pdf`],
  ...more,
});

export const withTimes = (events: readonly NewEvent[]): RunEvent[] =>
  events.map((event) => ({ ...event, timestampUtc: '2026-11-17T10:00:00.000Z' }));

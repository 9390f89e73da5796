/*
 * Words the reasons why a folder can't be used, for the folder cards and others that need the same
 * sentences.
 */
import type { FolderScan } from '@orvend/bridge-contract';
import { folderName } from '@orvend/core-utils';

export interface FolderProblem {
  /** Names the folder. */
  readonly title: string;
  readonly explanation: string;
  /** For the end of its path. */
  readonly short: string;
}

/**
 * Each entry holds the beginning of the title, the explanation and the short form, in the order in
 * which folderProblem takes them apart.
 */
const PROBLEMS = {
  missing: ["Can't find", 'It may have been moved or renamed.', 'not found'],
  closed: ["Can't open", "Ostrel Orvend doesn't have permission to read it.", "can't be opened"],
  away: ["Can't reach", "Its drive is disconnected or doesn't answer.", "can't be reached"],
} as const;

export function folderProblem(folder: string, kind: keyof typeof PROBLEMS): FolderProblem {
  // For 'closed' and a folder named Incoming the title becomes "Can't open Incoming".
  const [beginning, explanation, short] = PROBLEMS[kind];
  return { title: `${beginning} ${folderName(folder)}`, explanation, short };
}

/** Why nobody can take documents from the folder. */
export const documentsProblem = (folder: string, { exists, hindrance }: FolderScan): FolderProblem | undefined =>
  exists ? undefined : folderProblem(folder, hindrance ?? 'missing');

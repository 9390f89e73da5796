import type { FolderScan } from '@orvend/bridge-contract';
import { folderName, isolatedName, pathSegments } from '@orvend/core-utils';
import { documentsProblem, folderProblem } from './folder-problems';
import type { FolderProblem } from './folder-problems';

export type FolderCardKind =
  /** Nothing chosen. */
  | 'empty'
  /** Chosen, and not looked at yet. */
  | 'checking'
  | 'ready'
  /** Nothing in it that a run can read. */
  | 'no-files'
  /** Not there, or there and not readable. */
  | 'missing';

export interface FolderCardView {
  readonly kind: FolderCardKind;
  readonly title: string;
  readonly subtitle: string;
  readonly message?: string;
  /** Opens the folder picker again. */
  readonly actionLabel?: string;
}

/** The last folders of a path, as a way that leads there. */
export function folderTrail(path: string, count = 3): string {
  return pathSegments(path).slice(-count).map(isolatedName).join(' / ') || path;
}

export function noSupportedFilesMessage(folder: string): string {
  return `${folderName(folder)} has no supported files. Ostrel Orvend reads PDF, Word, Excel, PowerPoint, images, HTML, CSV and RTF.`;
}

/** An automatic workflow waits for files: that none is there is no problem. */
export function describeDocumentsFolder(folder: string, scan?: FolderScan, automatic = false): FolderCardView {
  if (!folder) {
    return { kind: 'empty', title: 'Choose a folder', subtitle: 'The documents this workflow will process' };
  }
  if (!scan) return card('checking', folder);
  const problem = documentsProblem(folder, scan);
  if (problem) return problemCard(folder, problem);
  const unsupported = scan.unsupported > 0 && `${scan.unsupported} not supported`;
  if (scan.supported === 0 && automatic) return card('ready', folder, 'no files yet', unsupported);
  if (scan.supported === 0) {
    const message = noSupportedFilesMessage(folder);
    return { ...card('no-files', folder, 'no supported files'), message, actionLabel: 'Choose another folder' };
  }
  const files = scan.supported === 1 ? '1 file' : `${scan.supported} files`;
  return card('ready', folder, files, unsupported);
}

/** What isn't known yet is never reported as missing. */
export function describeResultsFolder(folder: string, exists?: boolean, readable = true): FolderCardView {
  if (!folder) {
    return { kind: 'empty', title: 'Choose where to save results', subtitle: 'A folder for the processed files' };
  }
  const name = folderName(folder);
  if (exists === false) {
    const message = `Can't find ${name}. It may have been moved or renamed, or its drive is disconnected.`;
    return { ...card('missing', folder, 'not found'), message, actionLabel: 'Choose again' };
  }
  if (!readable) return problemCard(folder, folderProblem(folder, 'closed'));
  return card(exists ? 'ready' : 'checking', folder);
}

function problemCard(folder: string, { title, explanation, short }: FolderProblem): FolderCardView {
  return { ...card('missing', folder, short), message: `${title}. ${explanation}`, actionLabel: 'Choose again' };
}

function card(kind: FolderCardKind, folder: string, ...facts: (string | false)[]): FolderCardView {
  return { kind, title: 'Folder', subtitle: [folderTrail(folder), ...facts].filter(Boolean).join(' · ') };
}

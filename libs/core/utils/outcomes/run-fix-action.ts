import type { DataRowsLeft } from './data-rows';

/** One fix button. The page that shows it performs it; step numbers count from 1. */
export type RunFixAction =
  | { readonly kind: 'open-setting'; readonly label: string; readonly stepNumber?: number; readonly field?: string }
  | {
      readonly kind: 'add-step';
      readonly label: string;
      /** Absent: no particular block, the step library opens. */
      readonly blockName?: string;
      readonly beforeStepNumber?: number;
    }
  | { readonly kind: 'choose-folder'; readonly label: string; readonly target: 'output' | 'source' }
  | { readonly kind: 'choose-file'; readonly label: string; readonly purpose: 'data-source' }
  | {
      readonly kind: 'run-the-rest';
      readonly label: string;
      /** Nobody is signed in, perhaps: then this comes first. "anew": somebody is, and has to take another account. */
      readonly signsIn?: true | 'anew';
      /** Absent: every document that the run did not come through with. */
      readonly fileNames?: readonly string[];
      /** The documents' folder; the workflow may have another one by now. Absent: the one that the last run read. */
      readonly sourceFolder?: string;
      /** The data rows to make documents from. Absent: all. */
      readonly dataRows?: DataRowsLeft;
    }
  | { readonly kind: 'sign-in'; readonly label: string }
  | { readonly kind: 'show-in-folder'; readonly label: string }
  | { readonly kind: 'add-credits'; readonly label: string }
  | { readonly kind: 'export-diagnostics'; readonly label: string }
  | {
      readonly kind: 'move-step';
      readonly label: string;
      readonly stepNumber: number;
      /** Absent: to the end. */
      readonly beforeStepNumber?: number;
    }
  | { readonly kind: 'skip-files'; readonly label: string; readonly fileNames: readonly string[] }
  | { readonly kind: 'keep-as-is'; readonly label: string; readonly choice: string };

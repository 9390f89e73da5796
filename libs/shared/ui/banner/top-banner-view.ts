import type { AppBannerView } from './app-banner-view';

export type TopBannerId = 'signed-out' | 'offline' | 'all-paused' | 'files-arrived';

export type TopBannerAction = 'sign-in' | 'try-again' | 'resume-all' | 'run-them' | 'not-now';

export interface TopBannerFacts {
  /** The session is over and only an interactive sign-in helps. */
  readonly signedOut: boolean;
  /** It is only locked up with the key store, which the person didn't open. */
  readonly keyStoreLocked?: boolean;
  readonly offline: boolean;
  readonly allPaused: boolean;
  /** Files waiting across all workflows. */
  readonly waitingFiles: number;
  /** Files found at launch that wait for the person's answer. */
  readonly arrived?: {
    readonly fileCount: number;
    readonly folderName: string;
    readonly workflowName: string;
    /** The settings come from a backup or another computer, and don't know. */
    readonly mayHaveRun?: boolean;
  };
}

export interface TopBannerView {
  readonly id: TopBannerId;
  readonly view: AppBannerView;
}

/** The one banner to show over every page. Each state stands above those that it makes pointless. */
export function topBannerView(facts: TopBannerFacts): TopBannerView | undefined {
  if (facts.signedOut) return signedOut(facts);
  if (facts.offline) return OFFLINE;
  if (facts.allPaused) return ALL_PAUSED;
  return facts.arrived && facts.arrived.fileCount > 0 ? filesArrived(facts.arrived) : undefined;
}

const OFFLINE: TopBannerView = {
  id: 'offline',
  view: {
    tone: 'warning',
    title: "You're offline.",
    body: 'Runs need a connection to Ostrel. Automatic workflows try again once you’re back online.',
    actions: [button('try-again', 'Try again', 'primary')],
  },
};

const ALL_PAUSED: TopBannerView = {
  id: 'all-paused',
  view: {
    tone: 'neutral',
    title: 'All automatic workflows are paused.',
    body: 'New files wait in their folders and run when you resume.',
    actions: [button('resume-all', 'Resume all', 'primary')],
  },
};

function signedOut({ waitingFiles, keyStoreLocked }: TopBannerFacts): TopBannerView {
  const wayOn = keyStoreLocked ? 'Sign in and enter its password to run workflows.' : 'Sign in to run workflows.';
  const waiting = `${newFiles(waitingFiles)} ${waitingFiles === 1 ? 'is' : 'are'} waiting and will run once you're back.`;
  return {
    id: 'signed-out',
    view: {
      tone: 'warning',
      title: keyStoreLocked ? 'Your key ring is locked, and your sign-in with it.' : "You've been signed out.",
      body: waitingFiles === 0 ? wayOn : `${wayOn} ${waiting}`,
      actions: [button('sign-in', 'Sign in', 'primary')],
    },
  };
}

function filesArrived(arrived: NonNullable<TopBannerFacts['arrived']>): TopBannerView {
  const { fileCount, folderName, workflowName, mayHaveRun } = arrived;
  const choice = `${workflowName} can process them now, or leave them for later.`;
  return {
    id: 'files-arrived',
    view: {
      tone: 'neutral',
      title: mayHaveRun
        ? `${fileCount} file${fileCount === 1 ? '' : 's'} in ${folderName} may have run already.`
        : `${newFiles(fileCount)} arrived in ${folderName} while Ostrel Workflows was closed.`,
      body: mayHaveRun ? `Your settings come from a backup or another computer. ${choice}` : choice,
      actions: [button('not-now', 'Not now', 'quiet'), button('run-them', 'Run them', 'primary')],
    },
  };
}

function button(id: TopBannerAction, label: string, emphasis: 'primary' | 'quiet') {
  return { id, label, emphasis };
}

function newFiles(count: number): string {
  return `${count} new file${count === 1 ? '' : 's'}`;
}

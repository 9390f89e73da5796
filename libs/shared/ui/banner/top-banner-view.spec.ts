/*
 * Checks which banner is picked for a set of facts and how its wording follows them. Tests start
 * from facts that call for no banner and override only what matters, so an expectation depends on
 * the overrides alone.
 */
import { topBannerView } from './top-banner-view';
import type { TopBannerFacts } from './top-banner-view';

const quiet: TopBannerFacts = { signedOut: false, offline: false, allPaused: false, waitingFiles: 0 };
const arrived = { fileCount: 12, folderName: 'Incoming', workflowName: 'Invoices' };

describe('topBannerView', () => {
  it('shows the state that makes the others pointless', () => {
    const id = (facts: Partial<TopBannerFacts>) => topBannerView({ ...quiet, ...facts })?.id;

    // Going down the list, the strongest state is dropped each time, so the next in rank must
    // show: signed out, offline, all paused, files arrived.
    expect(id({ signedOut: true, offline: true, allPaused: true, arrived })).toBe('signed-out');
    expect(id({ offline: true, allPaused: true, arrived })).toBe('offline');
    expect(id({ allPaused: true, arrived })).toBe('all-paused');
    expect(id({ arrived })).toBe('files-arrived');
    // An arrival of 0 files counts as none, and waiting files alone bring up no banner; their
    // number only adds to the signed-out text.
    expect(id({ arrived: { ...arrived, fileCount: 0 } })).toBeUndefined();
    expect(id({ waitingFiles: 3 })).toBeUndefined();
  });

  // 0 leaves out the second sentence, 1 takes "file is", and 4 takes "files are".
  it.each([
    [0, 'Sign in to run workflows.'],
    [1, "Sign in to run workflows. 1 new file is waiting and will run once you're back."],
    [4, "Sign in to run workflows. 4 new files are waiting and will run once you're back."],
  ])('speaks of %i waiting files', (waitingFiles, body) => {
    expect(topBannerView({ ...quiet, signedOut: true, waitingFiles })?.view.body).toBe(body);
  });

  it('says that only the key ring is locked', () => {
    const view = topBannerView({ ...quiet, signedOut: true, keyStoreLocked: true })?.view;
    expect([view?.title, view?.body]).toEqual([
      'Your key ring is locked, and your sign-in with it.',
      'Sign in and enter its password to run workflows.',
    ]);
  });

  it('names the folder and the workflow of files that arrived', () => {
    const view = topBannerView({ ...quiet, arrived })?.view;
    expect(view?.title).toBe('12 new files arrived in Incoming while Ostrel Workflows was closed.');
    expect(view?.body).toBe('Invoices can process them now, or leave them for later.');
    expect(view?.actions?.map(({ id, emphasis }) => [id, emphasis])).toEqual([
      ['not-now', 'quiet'],
      ['run-them', 'primary'],
    ]);
  });

  it('says why it can’t tell whether files are new', () => {
    // With mayHaveRun the title drops the word "new", and the reason goes in front of the usual
    // choice.
    const view = topBannerView({ ...quiet, arrived: { ...arrived, mayHaveRun: true } })?.view;
    expect(view?.title).toBe('12 files in Incoming may have run already.');
    expect(view?.body).toMatch(/^Your settings come from a backup or another computer/);
  });
});

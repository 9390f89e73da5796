/*
 * Renders the folder card with real folder descriptions and checks which events a press raises,
 * depending on whether a folder is missing, ready or in trouble. The event list builds up over a
 * test, so each expectation covers all presses made before it.
 */
import { describeDocumentsFolder, describeResultsFolder } from '@orvend/workflow-utils';
import { FolderCardComponent } from './folder-card.component';
import { render } from './testing/render';

const FOLDER = '/home/karin/Documents/Invoices';
const scan = (supported: number) => ({ exists: true, supported, unsupported: 2 });

describe('FolderCardComponent', () => {
  it('asks for a folder wherever it is pressed, until a run is live', async () => {
    const { host, events, button, set } = await render(FolderCardComponent, {
      view: describeDocumentsFolder(''),
      subject: 'documents folder',
    });
    host.click();
    button('Change documents folder').click();
    // One event for each press: if the button's click also reached the card's own listener, there
    // would be three.
    expect(events).toEqual(['changeClicked', 'changeClicked']);

    await set({ readonly: true });
    host.click();
    button('Change documents folder').click();
    // Still the two events from before, since a live run silences both the card and its button.
    expect(events).toHaveLength(2);
  });

  it('opens a folder that is there, by its button alone', async () => {
    const { host, events, button, all, texts } = await render(FolderCardComponent, {
      view: describeDocumentsFolder(FOLDER, scan(30)),
      folder: FOLDER,
      badge: 'Watching',
      note: '30 files saved',
    });
    host.click();
    // The label comes from runsOnMac, so this needs a user agent without "mac" in it.
    button('Show in File Explorer').click();
    // The press on the card itself adds nothing, because only a view of kind 'empty' makes the
    // whole card ask for a folder.
    expect(events).toEqual(['openFolder']);
    expect(all('.path')[0]?.title).toBe(FOLDER);
    expect(button('Change folder').getAttribute('aria-description')).toBe(texts('.path')[0]);
    expect(texts('.pill, [role="status"]')).toEqual(['Watching', '30 files saved', '']);
  });

  it.each([
    ['Choose another folder', describeDocumentsFolder(FOLDER, scan(0))],
    ['Choose again', describeResultsFolder(FOLDER, false)],
  ])('offers "%s" where nothing can be opened', async (label, view) => {
    const { host, events, button, texts } = await render(FolderCardComponent, { view });
    button(label).click();
    expect(events).toEqual(['changeClicked']);
    expect(texts('.strip p')).toEqual([view.message]);
    expect(host.getAttribute('data-tone')).toBe('warning');
    // The lookup throws when no button has the label, which proves that the card doesn't offer to
    // open the folder.
    expect(() => button('Show in File Explorer')).toThrow();
  });
});

import type { FileRunState } from '@orvend/core-utils';
import { INITIAL_RUN_STATE } from '@orvend/workflow-utils';
import { FileProgressPanelComponent } from './file-progress-panel.component';
import { render } from './testing/render';

const NONE = INITIAL_RUN_STATE.fileStates;
const file = (fileName: string, state: Omit<FileRunState, 'fileName'>): FileRunState => ({ fileName, ...state });

describe('FileProgressPanelComponent', () => {
  it('says what happens to each file, in the order of the run', async () => {
    const fileStates = NONE.with(310, file('f', { status: 'pending' }))
      .with(9, file('d', { status: 'excluded' }))
      .with(10, file('e', { status: 'processing' }))
      .with(3, file('c', { status: 'skipped', skipReason: 'cannot process .docx' }))
      .with(0, file('a', { status: 'succeeded' }))
      .with(1, file('b', { status: 'failed', error: 'boom' }));
    const { texts, set } = await render(FileProgressPanelComponent, { fileStates });
    expect(texts('button')).toEqual(['4 of 6 files processed · 1 failed · 1 skipped · 1 excluded']);
    expect(texts('li')).toEqual([
      'aDone',
      'bboom',
      'ccannot process .docx',
      'dExcluded in review — no output produced',
      'eProcessing',
      'fWaiting',
    ]);

    await set({
      fileStates: fileStates
        .with(10, file('e', { status: 'processing', currentStep: 'OCR' }))
        .with(1, file('b', { status: 'failed' }))
        .with(3, file('c', { status: 'skipped' })),
    });
    expect(texts('li small').slice(1, 5)).toEqual([
      'Failed',
      'Skipped — no output produced',
      'Excluded in review — no output produced',
      'OCR',
    ]);
  });

  it('shows the first file that is left, as long as nobody scrolls', async () => {
    let fileStates = NONE;
    for (let i = 0; i < 600; i++) {
      fileStates = fileStates.with(i, file(`${i}.pdf`, { status: i < 300 ? 'succeeded' : 'pending' }));
    }
    const { all, set } = await render(FileProgressPanelComponent, { fileStates });
    const list = all('.list')[0]!;
    expect(list.scrollTop).toBe(28 * 300);
    list.dispatchEvent(new Event('scroll'));
    await set({ fileStates: fileStates.with(300, file('300.pdf', { status: 'failed' })) });
    expect(list.scrollTop).toBe(28 * 301);
  });

  it('draws only the files in sight of a large run', async () => {
    let fileStates = NONE;
    for (let i = 0; i < 1000; i++) fileStates = fileStates.with(i, file(`${i}.pdf`, { status: 'pending' }));
    const { all, texts, button, set, settled } = await render(FileProgressPanelComponent, { fileStates });
    const list = all('.list')[0]!;
    list.scrollTop = 28 * 990;
    list.dispatchEvent(new Event('scroll'));
    await settled();
    expect(texts('li span.cut').at(-1)).toBe('999.pdf');
    expect(all('li').length).toBeLessThan(40);
    expect(all('li').at(-1)?.getAttribute('aria-posinset')).toBe('1000');

    // A place that somebody has scrolled to stays.
    await set({ fileStates: fileStates.with(0, file('0.pdf', { status: 'succeeded' })) });
    expect(list.scrollTop).toBe(28 * 990);
    await set({ fileStates });

    button('0 of 1000 files processed').click();
    await settled();
    expect(all('li')).toEqual([]);
    button('0 of 1000 files processed').click();
    await settled();
    expect(texts('li span.cut')[0]).toBe('0.pdf');
  });
});

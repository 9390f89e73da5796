/*
 * Pins down the viewBox arithmetic and the path extraction of faToSvgIcon.
 */
import { OSTREL_ASSISTANT_ICON } from './assistant-icons';
import { faToSvgIcon } from './svg-icon';

describe('faToSvgIcon', () => {
  it('keeps the full width and adds empty space above and below', () => {
    // The height is 512, so the margin is 25.6 and the total 563.2. A padding of 0 counts as not
    // given; 10 makes 532.
    expect(faToSvgIcon(OSTREL_ASSISTANT_ICON).viewBox).toBe('0 -25.6 640 563.2');
    expect(faToSvgIcon(OSTREL_ASSISTANT_ICON, 0).viewBox).toBe('0 -25.6 640 563.2');
    expect(faToSvgIcon(OSTREL_ASSISTANT_ICON, 10).viewBox).toBe('0 -10 640 532');
  });

  it('takes the path of a file of the icon set, without its fill', () => {
    const svg =
      '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 256 256" fill="currentColor"><path d="M8,8Z"/></svg>';
    expect(faToSvgIcon({ name: 'dot', weight: 'solid', svg })).toEqual({
      name: 'dot',
      viewBox: '0 -12.8 256 281.6',
      content: '<path d="M8,8Z"/>',
    });
  });
});

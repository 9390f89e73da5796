/*
 * Tests the watermark settings through the whole window: what is stored for each answer, how
 * stored values show, and when the image is drawn on the small page. `openWatermark` adds helpers
 * to the window that read the chosen spot and the visible image, imitate loading and key presses,
 * and collect the saved values. Saves add up within a test, so the order of presses decides the
 * order of the expected results.
 */
import type { ParameterValues } from '@orvend/core-utils';
import { step } from '../../builder/testing/step';
import { openSettings } from '../testing/open-settings';

const DEFAULTS: ParameterValues = step('watermark-pdf').parameterValues;
const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

async function openWatermark(values: ParameterValues = {}, inputs = {}) {
  const window = await openSettings({ step: step('watermark-pdf', values), ...inputs });
  const { dialog, settled } = window;
  return {
    ...window,
    spot: () => dialog.querySelector('[role=radio][aria-checked=true]')?.ariaLabel,
    // The plain mark has the class `stamp` too, but is no image, so undefined means that no image
    // is visible.
    stamp: () => {
      const stamp = dialog.querySelector<HTMLElement>('.stamp:not([hidden])');
      return stamp instanceof HTMLImageElement ? stamp : undefined;
    },
    /** Pretends that the picture has loaded with this many pixels on each side: the test's document loads none. */
    load: async (side: number) => {
      const picture = dialog.querySelector('img');
      if (!picture) throw new Error('No picture');
      // An image's natural size is read-only, so own properties cover it. They are configurable
      // because a test loads the same element more than once.
      Object.defineProperties(picture, {
        naturalWidth: { value: side, configurable: true },
        naturalHeight: { value: side, configurable: true },
      });
      // The page reads the size while it handles this event, so the size must be set first.
      picture.dispatchEvent(new Event('load'));
      await settled();
    },
    // The key goes to the focused element, so a test has to focus a button first.
    key: async (key: string) => {
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
      await settled();
    },
    // Expects saves only: a test must take other events out before it calls this.
    saved: () =>
      window.events.map((event) => (event as [string, { parameterValues: ParameterValues }])[1].parameterValues),
  };
}

it('stores every answer as the step takes it', async () => {
  const { choose, errors, events, press, saved, spot, texts, type, window } = await openWatermark();
  expect(texts('.label')).toEqual(['Image', 'Position', 'Size', 'Opacity', 'Layer', 'Pages']);
  expect(texts('.segments button')).toEqual([
    ...['Small', 'Medium', 'Large', '100%', '75%', '50%', '25%', 'On top of content', 'Behind content'],
  ]);
  expect(texts('.help')[0]).toBe('PNG, JPG, SVG, TIFF or GIF');
  await press('Save');
  expect(errors()).toEqual(['Choose an image for the watermark.']);
  await press('Choose image…');
  // Removed here, so that `saved` finds nothing but saves later on.
  expect(events.pop()).toEqual(['fileBrowseRequested', 'secondFilePath']);
  // Stands for the answer to the browse request. It also settles the missing image error, as the
  // check before the next Save shows.
  window.setValue('secondFilePath', 'C:\\Brand\\logo.png');
  await press('Bottom center');
  await press('Large');
  await press('50%');
  await press('Behind content');
  await choose('Specific pages');
  await type('Pages', '1, 3–5');
  expect([texts('.file .name'), spot(), errors()]).toEqual([['logo.png'], 'Bottom center', []]);
  await press('Save');
  // The box is left, top, right, bottom, with the top at the smaller number. Large is 388 − 208 =
  // 180 wide and 768 − 714 = 54 high.
  expect(saved()).toEqual([
    {
      secondFilePath: 'C:\\Brand\\logo.png',
      boundingBox: '208,714,388,768',
      opacity: '0.5',
      contentDepth: 'below_existing',
      pageIndices: '0,2,3,4',
    },
  ]);
});

it('stores every spot, size, opacity and layer', async () => {
  const { press, saved } = await openWatermark({ secondFilePath: '/logo.png' });
  const storedBy = async (parameter: string, ...buttons: string[]) => {
    for (const button of buttons) {
      await press(button);
      await press('Save');
    }
    // Earlier saves are still in the list, so only the last ones, one per button, belong to this
    // call.
    return saved()
      .slice(-buttons.length)
      .map((values) => values[parameter]);
  };
  // The calls below run in order and build on each other. The nine spots use this size, and the
  // sizes are then tried at "Bottom right", where the corner 571,768 stays fixed.
  await press('Small');
  expect([
    await storedBy('boundingBox', 'Top left', 'Top center', 'Top right'),
    await storedBy('boundingBox', 'Middle left', 'Center', 'Middle right'),
    await storedBy('boundingBox', 'Bottom left', 'Bottom center', 'Bottom right'),
    await storedBy('boundingBox', 'Medium', 'Large', 'Small'),
    await storedBy('opacity', '75%', '50%', '25%', '100%'),
    await storedBy('contentDepth', 'Behind content', 'On top of content'),
  ]).toEqual([
    ['24,24,104,48', '258,24,338,48', '491,24,571,48'],
    ['24,384,104,408', '258,384,338,408', '491,384,571,408'],
    ['24,744,104,768', '258,744,338,768', '491,744,571,768'],
    ['451,732,571,768', '391,714,571,768', '491,744,571,768'],
    ['0.75', '0.5', '0.25', '1.0'],
    ['below_existing', 'above_existing'],
  ]);
});

// Blank or unreadable values show the defaults, and so does an opacity of 0.33, which isn't
// offered. The box '210,10,290,60' matches no choice exactly and shows as the nearest one.
it.each<[ParameterValues, string, string[]]>([
  [{ boundingBox: '', opacity: '', contentDepth: '' }, 'Bottom right', ['Medium', '100%', 'On top of content']],
  [{ boundingBox: 'here', opacity: '0.33' }, 'Bottom right', ['Medium', '100%', 'On top of content']],
  [{ boundingBox: '238,378,358,414', opacity: '1' }, 'Center', ['Medium', '100%', 'On top of content']],
  [{ boundingBox: '210,10,290,60', opacity: '.5' }, 'Top center', ['Medium', '50%', 'On top of content']],
])('shows %o without touching it', async (values, position, choices) => {
  const { chosen, press, saved, spot, texts } = await openWatermark({ ...values, secondFilePath: '/logo.png' });
  expect([spot(), texts('orvend-position-picker .line')]).toEqual([position, [position]]);
  expect(chosen()).toEqual([...choices, 'All pages']);
  await press('Save');
  // Only the display is rounded to a choice: '.5' is saved as '.5', not as '0.5'.
  expect(saved()).toEqual([{ ...DEFAULTS, ...values, secondFilePath: '/logo.png' }]);
});

it('keeps the spot with another size, and the size with another spot', async () => {
  const { key, press, saved, button, spot } = await openWatermark({ boundingBox: '', secondFilePath: '/logo.png' });
  await press('Top left');
  await press('Save');
  await press('Small');
  await press('Save');
  button('Top left').focus();
  // Up and Left do nothing in the top left corner. Right leads to the top center, two steps down
  // reach the bottom, and the third Down stays there.
  for (const arrow of ['ArrowUp', 'ArrowLeft', 'ArrowRight', 'ArrowDown', 'ArrowDown', 'ArrowDown']) await key(arrow);
  expect([spot(), document.activeElement?.ariaLabel]).toEqual(['Bottom center', 'Bottom center']);
  await press('Save');
  expect(saved()).toMatchObject([
    { boundingBox: '24,24,144,60' },
    { boundingBox: '24,24,104,48' },
    { boundingBox: '258,744,338,768' },
  ]);
});

it('shows the image itself on the page, where that can be drawn', async () => {
  const { chosen, load, press, set, settled, stamp } = await openWatermark();
  expect(stamp()).toBeUndefined();
  await press('75%');
  await set({ imagePreview: PICTURE });
  await load(100);
  // The preview arrives after an unsaved choice, which must survive it.
  expect(chosen()).toContain('75%');
  await press('Top left');
  expect([stamp()?.src, stamp()?.style.top, stamp()?.style.left]).toEqual([PICTURE, '8px', '8px']);
  stamp()?.dispatchEvent(new Event('error'));
  await settled();
  expect(stamp()).toBeUndefined();
  // The added # makes a different URL for the same picture, so the page treats it as a new image
  // after the failed one.
  await set({ imagePreview: `${PICTURE}#` });
  // 5,000 × 5,000 is 25 million pixels, within the limit of 50 million. The 20,000 × 20,000 below
  // is 400 million and must be hidden.
  await load(5_000);
  expect(stamp()?.src).toBe(`${PICTURE}#`);
  // A few kilobytes can hold a picture that takes gigabytes to draw.
  await load(20_000);
  expect(stamp()).toBeUndefined();
});

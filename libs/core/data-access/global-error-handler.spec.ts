/*
 * Checks what GlobalErrorHandler logs, counts and shows for an error, with its collaborators
 * replaced by mocks, and how `toUserMessage` words a message.
 */
import { TestBed } from '@angular/core/testing';
import { AnalyticsService, BridgeService } from '@orvend/bridge-data-access';
import { GlobalErrorHandler, toUserMessage } from './global-error-handler';
import { NotificationStore } from './notification-store';

describe('GlobalErrorHandler', () => {
  // Rejects in every test, so the other steps are always checked with a log that fails.
  const invoke = vi.fn(() => Promise.reject(new Error('no bridge')));
  const track = vi.fn();
  const notify = vi.fn();

  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    // Clears the recorded calls but keeps the implementations, so `invoke` goes on rejecting.
    [invoke, track, notify].forEach((mock) => mock.mockClear());
    TestBed.configureTestingModule({
      providers: [
        GlobalErrorHandler,
        { provide: BridgeService, useValue: { invoke, version: () => '1.2.3', platform: 'linux' } },
        { provide: AnalyticsService, useValue: { track } },
        { provide: NotificationStore, useValue: { notify } },
      ],
    });
  });

  it('logs the error, counts its name alone and tells the person', () => {
    const error = new TypeError('cannot read /home/ana/secret.pdf');
    TestBed.inject(GlobalErrorHandler).handleError(error);

    expect(invoke).toHaveBeenCalledExactlyOnceWith('log:line', {
      level: 'error',
      message: '[Wizard] cannot read /home/ana/secret.pdf',
      data: { source: 'renderer:wizard', version: '1.2.3', platform: 'linux', stack: error.stack },
    });
    // The file path in the message may reach the log and the person, but usage events carry only
    // the error's class name.
    expect(track.mock.calls).toEqual([['RendererErrored', { source: 'renderer:wizard', error_name: 'TypeError' }]]);
    expect(notify).toHaveBeenCalledExactlyOnceWith('error', 'Unexpected error: cannot read /home/ana/secret.pdf');
  });

  it('goes on when a step fails, whatever was thrown', () => {
    // Fails the first call alone; the notification must still come.
    track.mockImplementationOnce(() => {
      throw new Error('analytics');
    });
    const handler = TestBed.inject(GlobalErrorHandler);
    handler.handleError('plain text');
    expect(notify).toHaveBeenCalledExactlyOnceWith('error', 'Unexpected error: plain text');
    // An object without a prototype has no `toString`, so even turning it into text throws.
    expect(() => handler.handleError(Object.create(null))).not.toThrow();
  });

  // The last two rows mark the limit: 200 characters stay whole, while 201 are cut to 200 and get
  // an ellipsis. A bare "Error: " leaves no text, so the fallback wording appears.
  it.each([
    [
      "Error invoking remote method 'settings:set': Error: ENOSPC: no space left on device, write",
      "Something couldn't be saved. There’s no space left on the disk.",
    ],
    ['Error: ', 'Unexpected error: An unexpected error occurred'],
    ['x'.repeat(200), `Unexpected error: ${'x'.repeat(200)}`],
    ['x'.repeat(201), `Unexpected error: ${'x'.repeat(200)}…`],
  ])('words "%.40s"', (message, text) => {
    expect(toUserMessage(message)).toBe(text);
  });
});

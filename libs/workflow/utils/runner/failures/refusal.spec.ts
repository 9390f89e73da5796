import type { ApiCallResponse, PdfProblem } from '@orvend/bridge-contract';
import { expect, it, vi } from 'vitest';
import type { Steps } from '../testing/run-fixture';
import { only, useRunFixture } from '../testing/run-fixture';

const fixture = useRunFixture();

const refusal = (status: number, detail?: string): ApiCallResponse => ({
  status,
  headers: {},
  ok: status < 300,
  body: JSON.stringify({ error: { type: 'DocumentFailed', detail } }),
});
const failuresOf = async (steps: Steps, names: string[]) =>
  only((await fixture.run(steps, names)).events, 'stepFailed').map(({ reasonId, serviceSentence }) => [
    reasonId,
    serviceSentence,
  ]);

it('gives each refused document the reason that is found in it, or else what the service said', async () => {
  const problems: Record<string, PdfProblem> = { 'locked.pdf': 'password-protected', 'torn.pdf': 'damaged-file' };
  fixture.host.pdfProblem = (path) => Promise.resolve(problems[path.split('/').at(-1) ?? ''] ?? null);
  for (const status of [400, 422, 200]) {
    fixture.host.cloud = () => refusal(status, 'There is no page 2; the document has 1.');
    expect(await failuresOf(['ocr-pdf'], ['locked.pdf', 'sound.pdf', 'torn.pdf'])).toEqual([
      ['password-protected', undefined],
      ['ostrel-failed', 'There is no page 2; the document has 1.'],
      ['damaged-file', undefined],
    ]);
  }
});

it('gives the person the engine’s sentence as well', async () => {
  const sentence = 'There is no page 2; the document has 1.';
  fixture.host.engine = () =>
    // eslint-disable-next-line @typescript-eslint/prefer-promise-reject-errors -- crosses the bridge as plain data
    Promise.reject({ code: 'LOCAL_OP_FAILED', message: 'page index out of range', sentence });
  const { events } = await fixture.run([['split-pdf', { pageIndices: '0|1' }]], ['a.pdf'], { executionMode: 'local' });
  expect(only(events, 'stepFailed')).toMatchObject([{ reasonId: 'ostrel-failed', serviceSentence: sentence }]);
});

it('looks into no document for what is no refusal of it', async () => {
  const look = vi.fn(() => Promise.resolve<PdfProblem>('damaged-file'));
  fixture.host.pdfProblem = look;
  for (const [status, reason] of [
    [0, 'ostrel-failed'],
    [401, 'ostrel-failed'],
    [413, 'file-too-large'],
    [429, 'ostrel-failed'],
    [503, 'ostrel-failed'],
  ] as const) {
    fixture.host.cloud = () => refusal(status, 'Come back later.');
    expect(await failuresOf(['ocr-pdf'], ['a.pdf'])).toEqual([[reason, undefined]]);
  }
  fixture.host.cloud = () => refusal(422);
  expect(await failuresOf(['office-to-pdf'], ['a.docx'])).toEqual([['ostrel-failed', undefined]]);
  expect(look).not.toHaveBeenCalled();
});

it('tries the password that the step has, and survives a look that fails', async () => {
  const look = vi.fn(() => Promise.resolve<PdfProblem | null>('wrong-password'));
  fixture.host.pdfProblem = look;
  fixture.host.cloud = () => refusal(400);
  const unprotect: Steps = [['unprotect-pdf', { password: 'guess' }]];
  const { failures } = await fixture.run(unprotect, ['a.pdf'], { executionMode: 'cloud' });
  expect(failures).toEqual(['cloud_api wrong-password']);
  expect(look).toHaveBeenCalledExactlyOnceWith(fixture.at('in', 'a.pdf'), 'guess');
  look.mockRejectedValue(new Error('The main process is busy'));
  expect(await failuresOf(['ocr-pdf'], ['a.pdf'])).toEqual([['ostrel-failed', undefined]]);
});

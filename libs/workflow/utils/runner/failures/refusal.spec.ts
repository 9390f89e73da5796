/*
 * Runs whole steps on a simulated host and checks which reason and which service sentence reach
 * the stepFailed events. Each test first sets what the cloud, the engine or the look into a PDF
 * answers, then starts a run, because the run reads these from the shared fixture. The refusals
 * pass through refusalOf, which looks into the documents only for statuses about a document and
 * only while no better reason is known.
 */
import type { ApiCallResponse, PdfProblem } from '@orvend/bridge-contract';
import { expect, it, vi } from 'vitest';
import type { Steps } from '../testing/run-fixture';
import { only, useRunFixture } from '../testing/run-fixture';

const fixture = useRunFixture();

/**
 * The first status is that of the HTTP answer, own is the one a job reports inside the body.
 * JSON.stringify drops an undefined detail or own, so the member is then absent.
 */
const refusal = (status: number, detail?: string, own?: number): ApiCallResponse => ({
  status,
  headers: {},
  ok: status < 300,
  body: JSON.stringify({ error: { type: 'DocumentFailed', status: own, detail } }),
});
/**
 * Gives one pair for each failed document, in the order of the events.
 */
const failuresOf = async (steps: Steps, names: string[]) =>
  only((await fixture.run(steps, names)).events, 'stepFailed').map(({ reasonId, serviceSentence }) => [
    reasonId,
    serviceSentence,
  ]);

it('gives each refused document the reason that is found in it, or else what the service said', async () => {
  const problems: Record<string, PdfProblem> = { 'locked.pdf': 'password-protected', 'torn.pdf': 'damaged-file' };
  fixture.host.pdfProblem = (path, password) => {
    const name = path.split('/').at(-1) ?? '';
    // bank.pdf opens without a password, so the first look finds nothing. The second look, with an
    // empty password, gets password-needed, which documentProblem turns into password-protected.
    const mayOnlyRead = name === 'bank.pdf' && password === '';
    return Promise.resolve(mayOnlyRead ? 'password-needed' : (problems[name] ?? null));
  };
  // A job's own 422 behind a 200 has to end like a direct 400 or 422.
  for (const status of [400, 422, 200]) {
    fixture.host.cloud = () => refusal(status, 'There is no page 2; the document has 1.', 422);
    expect(await failuresOf(['ocr-pdf'], ['bank.pdf', 'locked.pdf', 'sound.pdf', 'torn.pdf'])).toEqual([
      ['password-protected', undefined],
      ['password-protected', undefined],
      ['step-refused', 'There is no page 2; the document has 1.'],
      ['damaged-file', undefined],
    ]);
  }
});

// A 413 alone would give file-too-large. The type in the body is checked before that reason is
// used, so the error carries the sentence and no reason, which reads as step-refused.
it('calls no file too large that is so only together with the others', async () => {
  const detail = 'The files are larger than 500 MB together.';
  const body = JSON.stringify({ type: 'CombinedFileSizeTooLarge', detail });
  fixture.host.cloud = () => ({ status: 413, ok: false, body });
  const { events } = await fixture.run(['merge-pdfs'], ['a.pdf', 'b.pdf'], { executionMode: 'cloud' });
  expect(only(events, 'stepFailed')).toMatchObject([{ reasonId: 'step-refused', serviceSentence: detail }]);
});

it('gives the person the engine’s sentence as well', async () => {
  const sentence = 'There is no page 2; the document has 1.';
  // The sentence, not the technical message, must reach the person. It also displaces the reason
  // found for the error, which leaves step-refused.
  fixture.host.engine = () =>
    // eslint-disable-next-line @typescript-eslint/prefer-promise-reject-errors -- crosses the bridge as plain data
    Promise.reject({ code: 'LOCAL_OP_FAILED', message: 'page index out of range', sentence });
  const { events } = await fixture.run([['split-pdf', { pageIndices: '0|1' }]], ['a.pdf'], { executionMode: 'local' });
  expect(only(events, 'stepFailed')).toMatchObject([{ reasonId: 'step-refused', serviceSentence: sentence }]);
});

it('blames no document for what is no refusal of it', async () => {
  // Would call any document damaged, so a look at the wrong moment shows in the reason as well as
  // in the call count.
  const look = vi.fn(() => Promise.resolve<PdfProblem>('damaged-file'));
  fixture.host.pdfProblem = look;
  for (const [answer, reason] of [
    [refusal(0, 'Too many redirects'), 'ostrel-failed'],
    [{ ...refusal(0, 'fetch failed'), failure: 'no-connection' }, 'no-connection'],
    [{ ...refusal(401, 'Not signed in'), failure: 'signed-out' }, 'signed-out'],
    [refusal(403, 'Forbidden'), 'account-refused'],
    [refusal(404, 'Not found'), 'ostrel-failed'],
    [refusal(413), 'file-too-large'],
    [refusal(429), 'usage-limit'],
    [refusal(500, 'Internal server error'), 'ostrel-failed'],
    // Jobs fail behind a success; without a status of their own, nobody can tell whose fault that is.
    [refusal(200, 'Internal server error', 500), 'ostrel-failed'],
    [refusal(200, 'Internal server error'), 'ostrel-failed'],
  ] as const) {
    fixture.host.cloud = () => answer;
    expect(await failuresOf(['ocr-pdf'], ['a.pdf'])).toEqual([[reason, undefined]]);
  }
  // A 422 is about the document, but only paths ending in .pdf are looked into. Without a detail
  // there is no sentence either, so the general reason remains.
  fixture.host.cloud = () => refusal(422);
  expect(await failuresOf(['office-to-pdf'], ['a.docx'])).toEqual([['ostrel-failed', undefined]]);
  expect(look).not.toHaveBeenCalled();
});

it('cuts what the service says at length, and shows no page of a gateway', async () => {
  // A .docx keeps the look into PDFs out of the way, so the result depends on the detail alone.
  const sentenceOf = async (detail: string) => {
    fixture.host.cloud = () => refusal(422, detail);
    return (await failuresOf(['office-to-pdf'], ['a.docx']))[0]?.[1];
  };
  const first = 'The document uses fonts that it does not contain.';
  // The whole text is too long, so it ends after its first full sentence.
  expect(await sentenceOf(`${first} ${'It names them all, '.repeat(20)}.`)).toBe(first);
  // No sentence ends here, so the cut falls between words: 20 repeats of 10 characters, trimmed to
  // 199, and the ellipsis.
  expect(await sentenceOf('on and on '.repeat(50))).toBe(`${'on and on '.repeat(20).trim()}…`);
  expect(await sentenceOf('<html><h1>Bad gateway</h1></html>')).toBeUndefined();
});

it('tries the password that the step has, and survives a look that fails', async () => {
  const look = vi.fn(() => Promise.resolve<PdfProblem | null>('wrong-password'));
  fixture.host.pdfProblem = look;
  fixture.host.cloud = () => refusal(400);
  const unprotect: Steps = [['unprotect-pdf', { password: 'guess' }]];
  const { failures } = await fixture.run(unprotect, ['a.pdf'], { executionMode: 'cloud' });
  expect(failures).toEqual(['cloud_api wrong-password']);
  // One look is enough: documentProblem tries the empty password only when the step has none and
  // the first look found nothing.
  expect(look).toHaveBeenCalledExactlyOnceWith(fixture.at('in', 'a.pdf'), 'guess');
  // documentProblem turns a rejected look into null, so the refusal itself still decides; it has
  // no detail, hence no sentence.
  look.mockRejectedValue(new Error('The main process is busy'));
  expect(await failuresOf(['ocr-pdf'], ['a.pdf'])).toEqual([['ostrel-failed', undefined]]);
});

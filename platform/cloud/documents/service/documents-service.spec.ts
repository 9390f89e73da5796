/*
 * Runs the document service over HTTP, as a caller would, with a real method process built for the
 * purpose. Most tests make a small PDF, send it with submit, fetch the result with open and tell
 * the pages by their widths. All share one session, which the sign-in test lets expire and then
 * renews, so it has to put a good one back for the tests after it. Where a failure or an odd
 * answer is wanted, the control of the cloud is told to misbehave before the call.
 */
import { execFileSync } from 'node:child_process';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { PDFDocument } from '@cantoo/pdf-lib';
import { FormData } from 'undici';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { buildMethodProcess } from '../../testing/build-method-process';
import { useCloud } from '../../testing/use-cloud';
import { scannedDocument } from '../testing/samples';

/**
 * An answer has one of the two, file or files, depending on the operation; each test reads the one
 * that it expects.
 */
interface ResultDocument {
  result: { file: { URL: string }; files: { URL: string }[] };
}

/** A document whose pages are 100, 200, 300 … points wide, so that a result tells which ones it has. */
async function pdf(pages: number): Promise<Uint8Array> {
  const document = await PDFDocument.create();
  // Counts from 1 while the operations count from 0: page index 2 is the one 300 points wide.
  for (let page = 1; page <= pages; page += 1) document.addPage([page * 100, 500]);
  document.setTitle('Before');
  return document.save();
}

const widths = (document: PDFDocument): number[] => document.getPages().map((page) => page.getWidth());

/**
 * Has to be awaited out here, because useCloud needs the entry while the tests are still being
 * collected.
 */
const methods = await buildMethodProcess();

describe('documents service', () => {
  const services = useCloud({ methodProcess: methods.entry });
  afterAll(() => methods.remove());
  let session: { authorization: string };
  beforeAll(async () => {
    session = await services.signIn();
  });

  // The default is read anew at each call, so a renewed session takes effect at once; an empty
  // object sends no token. An empty body becomes null, as with a bare redirect.
  async function get(url: string, headers: { authorization?: string } = session) {
    const answer = await services.send(url, { headers });
    const text = await answer.body.text();
    return { status: answer.statusCode, headers: answer.headers, body: text ? JSON.parse(text) : null };
  }

  // Sends one file as “file”, and several as “files[0]”, “files[1]” and so on; merge takes the
  // second form even for one. Only the first file has the name with special characters, from which
  // the names of the results are made. Given headers come after the session and may replace it.
  async function submit(path: string, method: string, params: object | null, files: Uint8Array[], headers = {}) {
    const form = new FormData();
    form.append('method', method);
    if (params) form.append('params', JSON.stringify(params));
    const several = files.length > 1 || method === 'merge';
    files.forEach((bytes, index) => {
      form.append(
        several ? `files[${index}]` : 'file',
        new Blob([new Uint8Array(bytes)]),
        index === 0 ? 'Übung “1”.pdf' : 'logo.svg',
      );
    });
    const answer = await services.send(`${services.cloud.apiBaseUrl}/${path}`, {
      method: 'POST',
      headers: { ...session, ...headers },
      body: form,
      // While a large form is made, the service may close the connection that the next request would use.
      reset: true,
    });
    return { status: answer.statusCode, headers: answer.headers, body: (await answer.body.json()) as ResultDocument };
  }

  /** Fetches a result as the application does: without a token. */
  async function open(file: { URL: string }): Promise<PDFDocument> {
    const answer = await services.send(file.URL);
    expect(answer.statusCode).toBe(200);
    // Without updateMetadata: false, pdf-lib would put in a modification date of its own.
    // Encrypted files are let through, so that a test can ask about isEncrypted.
    return PDFDocument.load(await answer.body.arrayBuffer(), { updateMetadata: false, ignoreEncryption: true });
  }

  it('does the operations of the local engine', async () => {
    const source = await pdf(4);
    const file = async (method: string, params: object | null, files = [source]) => {
      const { status, body } = await submit('transformations', method, params, files);
      // The Ü of the upload's name comes back in the address as the two UTF-8 bytes C3 9C.
      expect(body).toEqual({ result: { file: { URL: expect.stringMatching(/^https:.*%C3%9Cbung.*\.pdf$/) } } });
      expect(status).toBe(200);
      return open(body.result.file);
    };

    // Of the widths 100 to 400, indices 0 and 2 are 100 and 300, which leaves 200 and 400.
    expect(widths(await file('delete-pages', { pageIndices: [0, 2] }))).toEqual([200, 400]);
    const rotated = await file('rotate', { rotations: [{ page_index: 1, amount: 270 }] });
    expect(rotated.getPages().map((page) => page.getRotation().angle)).toEqual([0, 270, 0, 0]);
    expect(widths(await file('merge', null, [source, await pdf(1)]))).toEqual([100, 200, 300, 400, 100]);
    expect(widths(await file('flatten', null))).toHaveLength(4);

    // One document for each inner list. Index 2 is in neither, so the page of 300 points is in no
    // result.
    const split = await submit('transformations', 'split', { pageIndices: [[0, 1], [3]] }, [source]);
    const parts = await Promise.all(split.body.result.files.map(open));
    expect(parts.map(widths)).toEqual([[100, 200], [400]]);

    const logo = Buffer.from(
      '<svg xmlns="http://www.w3.org/2000/svg" width="10" height="10"><rect width="10" height="10"/></svg>',
    );
    // The second file is the picture to stamp, which is why two files go along here.
    const stamped = await file('watermark', { boundingBox: [10, 10, 60, 60], opacity: 0.5 }, [source, logo]);
    expect(widths(stamped)).toHaveLength(4);
  });

  it('protects with either password, and unprotects again', async () => {
    // The same word serves once as the user's and once as the owner's password, and has to unlock
    // the document both times.
    for (const params of [{ userPassword: 'geheim', permissions: ['print'] }, { ownerPassword: 'geheim' }]) {
      const locked = await submit('transformations', 'protect', params, [await pdf(2)]);
      const download = await services.send(locked.body.result.file.URL);
      // Taken as downloaded rather than through open, since the next three calls need the file
      // still locked.
      const bytes = new Uint8Array(await download.body.arrayBuffer());
      const { body } = await submit('transformations', 'set-properties', { title: 'A' }, [bytes]);
      expect(body).toMatchObject({ type: 'PasswordRequired', detail: expect.stringMatching(/protected/) });

      const wrong = await submit('transformations', 'unprotect', { password: 'falsch' }, [bytes]);
      expect(wrong).toMatchObject({ status: 422, body: { type: 'DocumentFailed' } });
      const opened = await submit('transformations', 'unprotect', { password: 'geheim' }, [bytes]);
      expect((await open(opened.body.result.file)).isEncrypted).toBe(false);
    }
  });

  it('reads and sets document properties', async () => {
    const changes = { title: 'Nach der Änderung', keywords: 'a, b' };
    const { body } = await submit('transformations', 'set-properties', changes, [await pdf(1)]);
    // The title was “Before” until here, so finding the new one proves the change. The result goes
    // through another save and is then read by a second call.
    const bytes = await (await open(body.result.file)).save();
    const { body: found } = await submit('extractions', 'properties', null, [bytes]);
    expect(found.result).toMatchObject({ ...changes, pageCount: 1, encrypted: false });
    expect(found.result).toHaveProperty('modificationDate', expect.stringMatching(/^\d{4}-\d\d-\d\dT/));
  });

  // Each row is path, method, params, status, type and detail, tried on a document of two pages.
  // Wrong params, or a method under the wrong path, give 400; what only this document can't fulfil
  // gives 422. A page range counts from 1 and page indices from 0, so 7 is reported as page 7 in
  // one case and as page 8 in the other.
  it.each([
    ['conversions', 'to-png', { dpi: 300 }, 400, 'InvalidRequest', /dpi/],
    ['conversions', 'to-png', { pageRange: 7 }, 422, 'InvalidPages', /no page 7/],
    ['extractions', 'rotate', null, 400, 'InvalidRequest', /no method “rotate”/],
    ['transformations', 'rotate', { rotations: [{ page_index: 0, amount: 45 }] }, 400, 'InvalidRequest', /amount/],
    ['transformations', 'flatten', { dpi: 300 }, 400, 'InvalidRequest', /dpi/],
    ['transformations', 'delete-pages', { pageIndices: [0, 1] }, 422, 'DocumentFailed', /has to remain/],
    ['transformations', 'delete-pages', { pageIndices: [7] }, 422, 'DocumentFailed', /no page 8/],
  ])('refuses %s %s %j with %i', async (path, method, params, status, type, detail) => {
    const answer = await submit(path, method, params, [await pdf(2)]);
    expect(answer).toMatchObject({ status, body: { type, detail: expect.stringMatching(detail) } });
  });

  it('refuses more than 25 files, files over 100 MB and what is no PDF, and keeps nothing of them', async () => {
    const small = Buffer.from('x');
    // One file more than the limit; what is in them doesn't matter, as the number alone is
    // refused.
    expect(await submit('transformations', 'merge', null, Array<Buffer>(26).fill(small))).toMatchObject({
      status: 400,
      body: { type: 'TooManyFilesError' },
    });
    // A single byte over 100 MB, counted as 1024 * 1024 bytes each.
    expect(await submit('transformations', 'flatten', null, [Buffer.alloc(100 * 1024 * 1024 + 1)])).toMatchObject({
      status: 413,
      body: { type: 'FileTooLarge' },
    });
    // Counted only now, since results of earlier tests may still have folders here. The next file
    // passes the upload and fails in the work, whose folder must be gone by the time the answer
    // arrives.
    const before = (await readdir(join(services.dataFolder, 'documents'))).length;
    expect(await submit('transformations', 'flatten', null, [small])).toMatchObject({ status: 422 });
    expect(await readdir(join(services.dataFolder, 'documents'))).toHaveLength(before);
  });

  it('gives the pages of a document as pictures, each with its own name and type', async () => {
    const { body } = await submit('conversions', 'to-png', null, [await pdf(2)]);
    const pictures = await Promise.all(
      body.result.files.map(async ({ URL }) => {
        const answer = await services.send(URL);
        // Bytes 1 to 3 of a PNG file spell PNG; byte 0 is no letter and is left out.
        const start = Buffer.from(await answer.body.arrayBuffer()).toString('latin1', 1, 4);
        return [decodeURIComponent(URL.split('/').at(-1) ?? ''), answer.headers['content-type'], start];
      }),
    );
    expect(pictures).toEqual([
      ['Übung “1”_page1.png', 'image/png', 'PNG'],
      ['Übung “1”_page2.png', 'image/png', 'PNG'],
    ]);
  });

  it('stops working on a call whose caller has gone away', async () => {
    // The path of the built process shows up in the list of processes for as long as one is
    // running.
    const isWorking = () => execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).includes(methods.entry);
    const form = new FormData();
    form.append('method', 'ocr');
    form.append('file', new Blob([new Uint8Array(await scannedDocument([{}, {}, {}]))]), 'scans.pdf');
    const caller = new AbortController();
    const url = `${services.cloud.apiBaseUrl}/transformations`;
    const answer = services.send(url, { method: 'POST', headers: session, body: form, signal: caller.signal });
    // Waits for the process to start, so that the call is broken off during the work and not
    // during the upload.
    while (!isWorking()) await wait(20);
    caller.abort();
    await expect(answer).rejects.toThrow();
    // Ends only when the process is gone; if it went on working, the test would run into its time
    // limit.
    while (isWorking()) await wait(20);
  });

  it('breaks a download off when told to', async () => {
    const { body } = await submit('transformations', 'rotate', { rotations: [{ page_index: -1, amount: 90 }] }, [
      await pdf(1),
    ]);
    // Holds for one download only, so the same address gives the whole document further down.
    await services.cloud.control.misbehave('documents.download', { kind: 'cut', afterBytes: 100 }, { times: 1 });
    const download = await services.send(body.result.file.URL);
    // The status has arrived by then: it is reading the body that fails, with undici's code for a
    // broken connection.
    await expect(download.body.arrayBuffer()).rejects.toMatchObject({ code: 'UND_ERR_SOCKET' });
    expect(widths(await open(body.result.file))).toEqual([100]);
  });

  it('answers only people who are signed in', async () => {
    expect(await get('/health')).toMatchObject({ status: 200 });
    expect(await get('/health', {})).toMatchObject({ status: 401, body: { type: 'Unauthorized' } });
    await services.cloud.control.expireAccessTokens();
    expect(await get('/health')).toMatchObject({ status: 401 });
    // The tests below use this variable too and would get 401 without a new token.
    session = await services.signIn();
    expect(await get('/health')).toMatchObject({ status: 200 });
  });

  describe('jobs', () => {
    const asJob = { prefer: 'respond-async' };

    // Asks until the answer is no longer a running job. Anything but 200 is returned before its
    // body is looked at, since a bare redirect has none.
    async function poll(location: unknown) {
      for (;;) {
        const answer = await get(String(location));
        if (answer.status !== 200 || answer.body.status !== 'running') return answer;
        await wait(20);
      }
    }

    it('go from 202 over polls to the result document', async () => {
      // The 200 ms leave time for a poll that still finds the job running.
      await services.cloud.control.misbehave('documents.submit', { kind: 'job', takesMs: 200 });
      const accepted = await submit('transformations', 'flatten', null, [await pdf(3)], asJob);
      expect(accepted).toMatchObject({
        status: 202,
        headers: { location: expect.stringMatching(/^\/idp\/platform\/jobs\//) },
      });
      const running = await get(String(accepted.headers.location));
      expect(running.body).toEqual({ status: 'running', progress: expect.any(Number) });

      const done = await poll(accepted.headers.location);
      expect(done).toMatchObject({ status: 302, body: { status: 'completed', location: done.headers.location } });
      const result = await get(String(done.headers.location));
      expect(widths(await open(result.body.result.file))).toEqual([100, 200, 300]);

      // Signed in, but not the owner: somebody else's job looks as if it didn't exist.
      const theirs = await get(String(done.headers.location), await services.signIn('Eve'));
      expect(theirs.status).toBe(404);
    });

    it('that fail lead to an error document', async () => {
      // The text is accepted as an upload and fails only in the work, so the job starts with 202
      // and the error comes at its end.
      const accepted = await submit('transformations', 'flatten', null, [Buffer.from('no document')], asJob);
      const done = await poll(accepted.headers.location);
      expect(done.body.status).toBe('failed');
      // The document about the error is itself fetched with 200.
      expect(await get(String(done.headers.location))).toMatchObject({
        status: 200,
        body: { error: { type: 'DocumentFailed', title: expect.any(String), detail: expect.any(String) } },
      });
    });

    it('can be told to end in every other way', async () => {
      // Each behaviour counts for one submission only, so the cases below don't affect each other.
      const run = async (how: object) => {
        await services.cloud.control.misbehave('documents.submit', { kind: 'job', ...how }, { times: 1 });
        return submit('transformations', 'flatten', null, [await pdf(1)], asJob);
      };
      const foreign = 'https://elsewhere.example/jobs/1';
      // An address given from outside is passed on as it is, null leaves the header out, and
      // answersAtOnce wins over the wish for a job.
      expect((await run({ statusLocation: foreign })).headers.location).toBe(foreign);
      expect((await run({ statusLocation: null })).headers.location).toBeUndefined();
      expect((await run({ answersAtOnce: true })).status).toBe(200);
      expect((await poll((await run({ resultLocation: foreign })).headers.location)).headers.location).toBe(foreign);
      expect(await poll((await run({ end: 'snapshot' })).headers.location)).toMatchObject({
        status: 200,
        body: { status: 'completed', location: expect.any(String) },
      });
      expect(await poll((await run({ end: 'bare-redirect' })).headers.location)).toMatchObject({
        status: 302,
        body: null,
      });
      expect((await poll((await run({ outcome: 'canceled' })).headers.location)).body.status).toBe('canceled');
    });
  });
});

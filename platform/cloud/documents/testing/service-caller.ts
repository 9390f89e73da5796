/*
 * Starts a cloud on a fresh temporary folder, gets a token for a person and sends jobs to the
 * document services over HTTP. Searches and changes share one private call, which posts the form,
 * follows the job until its result is there and throws if there is none; a change then downloads
 * the file that the result names. An instance comes only from start, and close has to end it, as
 * it stops the cloud and removes the folder.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Agent, FormData, request } from 'undici';
import { startCloud } from '../..';
import type { Cloud } from '../..';
import { buildMethodProcess } from '../../testing/build-method-process';

const POLL_MS = 100;

interface Answer {
  result?: Record<string, unknown>;
  /** Set in the result of a job that failed. */
  error?: { detail: string };
  detail?: string;
}

/** Speaks to the document services as the application does: a signed-in person, uploads, jobs, downloads. */
export class ServiceCaller {
  /**
   * Private, because the set-up is asynchronous: start finishes it before an instance exists.
   */
  private constructor(
    private readonly cloud: Cloud,
    private readonly dispatcher: Agent,
    private readonly session: { authorization: string },
    private readonly cleanUp: () => Promise<void>,
  ) {}

  static async start(): Promise<ServiceCaller> {
    const dataFolder = await mkdtemp(join(tmpdir(), 'cloud-'));
    const program = await buildMethodProcess();
    const cloud = await startCloud({ dataFolder, staticFolder: 'static', methodProcess: program.entry });
    const { accessToken } = await cloud.control.tokensFor({ name: 'Ada', email: 'ada@example.com' });
    // A connection for each request: on a busy machine, the service may just have closed one that waited.
    const dispatcher = new Agent({ connect: { ca: cloud.certificateAuthority }, pipelining: 0 });
    // The order counts: connections end first, and the data folder goes last, after the cloud that
    // uses it has closed.
    return new ServiceCaller(cloud, dispatcher, { authorization: `Bearer ${accessToken}` }, async () => {
      await dispatcher.destroy();
      await cloud.close();
      await program.remove();
      await rm(dataFolder, { recursive: true });
    });
  }

  /** What a search has found. */
  find(method: string, params: object, pdf: Uint8Array): Promise<Record<string, unknown>> {
    return this.#call('extractions', method, params, pdf);
  }

  /** The changed document. */
  async change(method: string, params: object, document: Uint8Array, name?: string): Promise<Buffer> {
    // The name alone picks the service: “to-pptx” goes to conversions.
    const path = method.startsWith('to-') ? 'conversions' : 'transformations';
    const { file } = (await this.#call(path, method, params, document, name)) as { file: { URL: string } };
    // The result holds only an address, which is fetched without the session's header.
    const { body } = await request(file.URL, { dispatcher: this.dispatcher });
    return Buffer.from(await body.arrayBuffer());
  }

  close(): Promise<void> {
    return this.cleanUp();
  }

  async #call(
    path: string,
    method: string,
    params: object,
    document: Uint8Array,
    name = 'document.pdf',
  ): Promise<Record<string, unknown>> {
    // The order of the parts counts: readParts in upload.ts takes the method first, then the
    // params, then the file.
    const form = new FormData();
    form.append('method', method);
    form.append('params', JSON.stringify(params));
    form.append('file', new Blob([new Uint8Array(document)]), name);
    const headers = { ...this.session, prefer: 'respond-async' };
    let answer = await this.#send(path, { method: 'POST', headers, body: form });
    while (answer.statusCode === 202 || answer.statusCode === 302) {
      const address = String(answer.headers['location']);
      // An unread body would keep its connection busy.
      await answer.body.dump();
      answer = await this.#send(address, { headers: this.session });
      // Its state, until it leads to the result.
      if (!address.endsWith('/result') && answer.statusCode === 200) {
        await wait(POLL_MS);
        // A 200 from the job's own address only tells its state. It is relabelled as a 202 with
        // the same address, so the loop asks again; a redirect to an address that ends in
        // “/result” leads out of it.
        answer = Object.assign(answer, { statusCode: 202, headers: { location: address } });
      }
    }
    const { result, error, detail } = (await answer.body.json()) as Answer;
    if (!result) throw new Error(`“${method}”: ${error?.detail ?? detail}`);
    return result;
  }

  #send(address: string, options: Parameters<typeof request>[1]) {
    // The slash keeps the last segment of the base: “extractions” on “/api/” gives
    // “/api/extractions”, on “/api” just “/extractions”.
    const url = new URL(address, `${this.cloud.apiBaseUrl}/`);
    return request(url, { ...options, dispatcher: this.dispatcher });
  }
}

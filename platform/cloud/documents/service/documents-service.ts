/*
 * Answers requests for operations on uploaded documents, for the jobs that carry them out in the
 * background, and for downloads of the results. An operation gets a folder of its own, its upload
 * is read into work, and that runs in the engine or in a method process. The caller waits for the
 * result document or is given an address to poll. The folder is in the care of #submit until the
 * work is ready to start, and of #perform from then on.
 */
import type { Account } from '../../identity/accounts';
import { bearerToken, sendJson } from '../../http';
import type { Visit } from '../../http';
import { Engine } from './engine';
import { canceled, notFound, refusal } from '../errors';
import { reasonOf } from '../full-disk';
import { Jobs, snapshotOf } from './jobs';
import type { Job, WorkControl } from './jobs';
import { MethodRunner } from '../processes/method-runner';
import { OPERATION_PATHS, readWork } from './operations';
import type { Work } from './operations';
import { receiveUpload } from '../upload';
import type { OutputFile, UploadedFile } from '../upload';
import { WorkFolders } from '../work-folders';

/** As long as the application waits. */
const CALL_LIMIT_MS = 120_000;
const JOB_LIMIT_MS = 600_000;

export interface DocumentsOptions {
  people: { personOf(accessToken: string): Promise<Account | undefined> };
  /** Address that the operations stand under. */
  baseUrl: string;
  folder: string;
  /** The built process of a document method, when it doesn't stand beside the built services. */
  methodProcess?: string | undefined;
}

interface Task {
  work: Work;
  files: UploadedFile[];
  folder: string;
  limitMs: number;
}

export class DocumentsService {
  readonly #engine = new Engine();
  readonly #methods: MethodRunner;
  readonly #jobs = new Jobs();
  readonly #folders: WorkFolders;

  constructor(private readonly options: DocumentsOptions) {
    this.#folders = new WorkFolders(options.folder, `${options.baseUrl}/downloads`);
    this.#methods = new MethodRunner(options.methodProcess, this.#folders.readings);
  }

  /**
   * Without the base path, /jobs/7/result gives the area jobs, the id 7 and more as result. A path
   * outside it becomes the area as a whole, with its leading slash, so /health can't be taken for
   * an operation.
   */
  async handle(visit: Visit): Promise<void> {
    const { request, response, url } = visit;
    const base = new URL(this.options.baseUrl).pathname;
    // Only the health check stands beside the operations, under its whole path.
    const [area = '', id = '', more] = url.pathname.startsWith(`${base}/`)
      ? url.pathname.slice(base.length + 1).split('/')
      : [url.pathname];
    // Comes before the sign-in, since results are fetched without a token. Everything after it
    // answers 401 first, even for unknown paths.
    if (request.method === 'GET' && area === 'downloads') {
      await this.#folders.download(visit);
      return;
    }

    const person = await this.#signedIn(visit);
    if (request.method === 'GET' && area === '/health') sendJson(response, 200, { status: 'ok' });
    else if (request.method === 'POST' && OPERATION_PATHS.includes(area)) await this.#submit(visit, area, person);
    else if (request.method === 'GET' && area === 'jobs' && more === 'result')
      this.#result(visit, this.#jobs.find(id, person.id));
    else if (request.method === 'GET' && area === 'jobs') this.#status(visit, this.#jobs.find(id, person.id));
    else throw notFound();
  }

  async close(): Promise<void> {
    // The folders go last, because work that is just ending still removes its files through them.
    await Promise.all([this.#engine.close(), this.#methods.close()]);
    await this.#folders.close();
  }

  async #signedIn({ request }: Visit): Promise<Account> {
    const token = bearerToken(request);
    const person = token && (await this.options.people.personOf(token));
    if (!person) throw refusal(401, 'Unauthorized', 'Not signed in', 'The access token is missing or no longer good.');
    return person;
  }

  async #submit({ request, response, log, job: behaviour }: Visit, path: string, person: Account): Promise<void> {
    const folder = await this.#folders.create();
    const wantsJob = String(request.headers.prefer).includes('respond-async') && !behaviour.answersAtOnce;
    const limitMs = wantsJob ? JOB_LIMIT_MS : CALL_LIMIT_MS;
    let perform: (control: WorkControl) => Promise<object>;
    try {
      const upload = await receiveUpload(request, folder);
      const files = upload.files.map(({ name, size }) => ({ name, size }));
      // Set before readWork, so that the log also has the params of a call that is refused there.
      log.body = { method: upload.method, params: upload.params, files };
      const task = { work: readWork(path, upload), files: upload.files, folder, limitMs };
      perform = (control) => this.#perform(task, control);
    } catch (error) {
      // Nobody else cleans up before perform exists. reasonOf is given the folder, so it comes
      // before the removal.
      const reason = await reasonOf(error, folder);
      await this.#folders.remove(folder);
      throw reason;
    }

    if (!wantsJob) {
      const stop = new AbortController();
      const leave = (): void => stop.abort(canceled('The caller has gone away.'));
      // The connection may have closed during the upload: the event would be over and the listener
      // never called. It also fires after a normal answer, when there is nothing left to stop.
      if (response.destroyed) leave();
      else response.once('close', leave);
      sendJson(response, 200, await perform({ signal: stop.signal, onProgress: () => undefined }));
      return;
    }
    const job = this.#jobs.start(person.id, behaviour, perform);
    // Undefined stands for the job's own address, null for no location header at all.
    const location = behaviour.statusLocation === undefined ? this.#jobAddress(job) : behaviour.statusLocation;
    sendJson(response, 202, snapshotOf(job, null), location === null ? {} : { location });
  }

  /** The result document; of the folder only the results stay. */
  async #perform(task: Task, control: WorkControl): Promise<object> {
    let files: OutputFile[] = [];
    try {
      const outcome = await this.#run(task, control);
      if ('data' in outcome) return { result: outcome.data };
      files = outcome.files;
      const links = this.#folders.publish(task.folder, files).map((URL) => ({ URL }));
      return { result: outcome.several ? { files: links } : { file: links[0] } };
    } finally {
      // The list is still empty when the work failed or gave only data, and then the whole folder
      // goes. Otherwise only the uploads do, and the results stay for their links.
      const rest = files.length > 0 ? task.files.map((file) => file.path) : [task.folder];
      await Promise.all(rest.map((path) => this.#folders.remove(path)));
    }
  }

  /**
   * Work with a call goes to a method process, along with the time limit and the whole control;
   * the engine gets only the signal to stop.
   */
  #run({ work, files, folder, limitMs }: Task, control: WorkControl) {
    return 'call' in work
      ? this.#methods.run({ ...work.call, files, folder, limitMs }, control)
      : this.#engine.run({ ...work, files, folder }, control.signal);
  }

  #status({ response }: Visit, job: Job): void {
    const { resultLocation, end = 'redirect' } = job.behaviour;
    const location = resultLocation === undefined ? `${this.#jobAddress(job)}/result` : resultLocation;
    // A running job is told with 200, and so is an ended one that is to end as a snapshot; any
    // other end is a 302.
    if (!job.ended || end === 'snapshot') {
      sendJson(response, 200, snapshotOf(job, location));
      return;
    }
    const headers = location === null ? {} : { location };
    if (end === 'redirect') sendJson(response, 302, snapshotOf(job, location), headers);
    else response.writeHead(302, headers).end();
  }

  #result({ response }: Visit, job: Job): void {
    // Before the end there is nothing to give. An error document counts as a result too and goes
    // out with 200.
    if (!job.ended) throw notFound();
    sendJson(response, 200, job.ended.document);
  }

  #jobAddress(job: Job): string {
    return `${new URL(this.options.baseUrl).pathname}/jobs/${job.id}`;
  }
}

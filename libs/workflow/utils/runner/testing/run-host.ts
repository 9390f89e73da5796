/*
 * Plays the host side of a runner: it keeps files on the real disk, answers cloud and engine steps
 * from functions that a test can replace, and records what it was asked. Each step wraps the text
 * of its inputs in its own name, so a result's content tells which steps made it and in what
 * order. Cloud results are kept in memory under made-up URLs until the runner downloads them;
 * engine results are written straight into the step's output folder. The fields are initialised
 * from top to bottom, and capabilities has to stay below the ones it reads.
 */
import { constants } from 'node:fs';
import { copyFile, link, mkdir, mkdtemp, readdir, readFile, rm, stat, unlink, writeFile } from 'node:fs/promises';
import { basename, dirname, join, relative } from 'node:path';
import type {
  ApiCallRequest,
  ApiCallResponse,
  LocalOpRequest,
  LocalOpResult,
  PageSize,
  PdfProblem,
} from '@orvend/bridge-contract';
import type { MoveFile } from '../contract';

/** What the cloud or the engine gets to see; a document's content is text that tells what was done to it. */
export interface ReceivedStep {
  readonly method: string;
  readonly params: unknown;
  readonly files: readonly { readonly name: string; readonly content: string }[];
  /** The contents, as they end up in a result's history: "flatten(a)". */
  readonly history: string;
}

/**
 * A string is the whole body, an object with "status" is a response, and any other object is what
 * stands under "result".
 */
type CloudAnswer = object | string | Partial<ApiCallResponse>;

const answerOf = (result: object): ApiCallResponse => ({
  status: 200,
  headers: {},
  ok: true,
  body: JSON.stringify({ result }),
});

/** What a run asks of the main process: files on a real disk, and a cloud and an engine that a test can script. */
export class RunHost {
  readonly cloudSteps: ReceivedStep[] = [];
  readonly localSteps: LocalOpRequest[] = [];
  /**
   * Holds downloads too, unlike cloudSteps, which has only calls that carry a step.
   */
  readonly requests: ApiCallRequest[] = [];
  /** Files whose size was asked for one by one. */
  readonly sizesAsked: string[] = [];
  /** Answers a step: with what stands under "result", or with a whole response. */
  cloud: (step: ReceivedStep) => CloudAnswer | Promise<CloudAnswer> = ({ history }) => this.oneFile(history);
  /** Answers with the content of each output. */
  engine: (request: LocalOpRequest, history: string) => string[] | Promise<string[]> = (_, history) => [history];
  pageSizes: readonly PageSize[] = [];
  /** Why a PDF doesn't open. */
  pdfProblem: (path: string, password?: string) => Promise<PdfProblem | null> = () => Promise.resolve(null);
  /**
   * Content by URL. Entries stay after a download, so the same URL can be fetched again.
   */
  private readonly downloads = new Map<string, string>();
  private count = 0;

  constructor(private readonly tempRoot: string) {}

  oneFile = (content: string): object => ({ file: this.publish(content) });
  severalFiles = (...contents: string[]): object => ({ files: contents.map((content) => this.publish(content)) });

  readonly apiCall = async (request: ApiCallRequest): Promise<ApiCallResponse> => {
    this.requests.push(request);
    // Downloads come through the same call and are told apart by their target path; they never
    // reach the cloud script.
    if (request.downloadToFilePath !== undefined) return this.download(request.url, request.downloadToFilePath);
    const entries = request.formDataEntries ?? [];
    const textOf = (key: string) => entries.find((entry) => entry.key === key)?.value;
    // Promise.all keeps the order of the form's entries, which the history depends on, however
    // long each read takes.
    const files = await Promise.all(
      entries.flatMap(({ value, filePath }) =>
        filePath === undefined ? [] : readFile(filePath, 'utf8').then((content) => ({ name: value, content })),
      ),
    );
    const method = textOf('method') ?? '';
    // Two files with the contents "a" and "b" and the method "merge" give "merge(a+b)".
    const history = `${method}(${files.map(({ content }) => content).join('+')})`;
    const step = { method, params: JSON.parse(textOf('params') ?? 'null') as unknown, files, history };
    // Recorded before the script answers, so that a test can see a step whose answer is still
    // pending.
    this.cloudSteps.push(step);
    const answer = await this.cloud(step);
    if (typeof answer === 'string') return { ...answerOf({}), body: answer };
    // A partial response is filled up from a good one: a script that gives only a status keeps ok
    // as true and has to set it as well.
    return 'status' in answer ? { ...answerOf({}), ...answer } : answerOf(answer);
  };

  readonly apiCallAsync = async (
    request: ApiCallRequest,
    onProgress?: (progress: number) => void,
  ): Promise<ApiCallResponse> => {
    onProgress?.(0.5);
    const answer = await this.apiCall(request);
    onProgress?.(1);
    return answer;
  };

  readonly files = {
    read: (path: string): Promise<Uint8Array> => readFile(path),
    write: async (path: string, data: Uint8Array | string): Promise<void> => {
      await mkdir(dirname(path), { recursive: true });
      await writeFile(path, data);
    },
    remove: (path: string): Promise<void> => unlink(path),
    // Notes each single question, while readSizes below asks the disk directly and leaves no trace
    // here.
    sizeOf: (path: string): Promise<number> => {
      this.sizesAsked.push(path);
      return sizeOf(path);
    },
    list: async (folder: string): Promise<string[]> =>
      (await readdir(folder, { recursive: true, withFileTypes: true }))
        .filter((entry) => entry.isFile())
        .map((entry) => relative(folder, join(entry.parentPath, entry.name))),
    move: (async (source, target) => {
      await mkdir(dirname(target), { recursive: true });
      // A hard link fails if the target exists, where a rename could replace it, so two runs can't
      // both win the same name. If it fails, the source is still in place.
      await link(source, target).catch((error: unknown) => {
        const isTaken = error instanceof Error && 'code' in error && error.code === 'EEXIST';
        // The message is changed on purpose: callers can recognise a taken name by its code alone.
        throw isTaken ? Object.assign(new Error('Reworded'), { code: 'destination-exists' }) : error;
      });
      await unlink(source);
    }) as MoveFile,
    copy: async (source: string, target: string): Promise<void> => {
      await mkdir(dirname(target), { recursive: true });
      // Like move, a copy refuses to replace an existing file.
      await copyFile(source, target, constants.COPYFILE_EXCL);
    },
  };

  /**
   * Serves both the run's own folder and the engine's staging folders, so all of them show up
   * below the one root. The random ending from mkdtemp keeps runs apart.
   */
  makeFolder = async (): Promise<string> => {
    await mkdir(this.tempRoot, { recursive: true });
    return mkdtemp(join(this.tempRoot, 'run-'));
  };

  /**
   * With force, a folder that is already gone is no error.
   */
  readonly removeFolder = (folder: string): Promise<void> => rm(folder, { recursive: true, force: true });

  readonly localExec = {
    call: async (request: LocalOpRequest, onProgress?: (progress: number) => void): Promise<LocalOpResult> => {
      this.localSteps.push(request);
      onProgress?.(0.5);
      const contents = await Promise.all(request.inputPaths.map((path) => readFile(path, 'utf8')));
      const results = await this.engine(request, `${request.op}(${contents.join('+')})`);
      const name = request.op === 'merge' ? 'merged.pdf' : basename(request.inputPaths[0] ?? '');
      const outputs = results.map((content, i) => {
        // Two contents from a split become part1.pdf and part2.pdf. Any other operation uses one
        // name for all its outputs, so a second one would fail on writing.
        const output = request.op === 'split' ? `part${i + 1}.pdf` : name;
        return { name: output, path: join(request.outputDir, output), content };
      });
      // The flag makes writing fail if the file exists, which exposes two steps that work in the
      // same folder.
      for (const { path, content } of outputs) await writeFile(path, content, { flag: 'wx' });
      return { requestId: request.requestId, outputs, durationMs: 1 };
    },
    // Doesn't interrupt anything: a call under way still finishes and writes its outputs.
    cancel: () => Promise.resolve(),
    createStagingDir: () => this.makeFolder(),
    cleanupStagingDir: this.removeFolder,
    moveFile: this.files.move,
  };

  /** The capabilities in the order in which a runner takes them. */
  readonly capabilities = [
    this.apiCall,
    this.files.read,
    this.files.write,
    () => this.makeFolder(),
    this.removeFolder,
    (path: string) => this.files.remove(path),
    this.files.sizeOf,
    this.apiCallAsync,
    this.files.list,
    this.localExec,
    {
      readSizes: (folder: string, names: readonly string[]) =>
        Promise.all(names.map((name) => sizeOf(join(folder, name)))),
      readPageSizes: () => Promise.resolve(this.pageSizes),
      readShownSizes: () => Promise.resolve(this.pageSizes),
      pdfProblem: (path: string, password?: string) => this.pdfProblem(path, password),
      copyFile: this.files.copy,
      // Looks up move at the time of the call, so a test can replace it after the host was made.
      moveFile: (...move: Parameters<MoveFile>) => this.files.move(...move),
    },
  ] as const;

  private publish(content: string): { URL: string } {
    // The counter makes each URL unique, even for equal contents.
    const URL = `https://cloud.test/${++this.count}`;
    this.downloads.set(URL, content);
    return { URL };
  }

  private async download(url: string, path: string): Promise<ApiCallResponse> {
    const content = this.downloads.get(url);
    // A URL that was never published gets a failed response, not an exception.
    if (content === undefined) return { status: 404, headers: {}, ok: false, body: '<Error/>' };
    await this.files.write(path, content);
    return { status: 200, headers: {}, ok: true, body: '' };
  }
}

/**
 * A file that can't be looked at has size 0, so asking never rejects.
 */
const sizeOf = (path: string): Promise<number> =>
  stat(path).then(
    ({ size }) => size,
    () => 0,
  );

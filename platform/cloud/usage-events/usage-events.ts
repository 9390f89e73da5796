/*
 * Checks posted batches of usage events, appends them to a file and reads them back. A batch is
 * answered with 202 only once it is written. Reading and writing both go through #inTurn, so that
 * a read doesn't fall between a rename and the append after it.
 */
import { appendFile, mkdir, readFile, rename, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { oneAfterAnother } from '@orvend/platform-tools';
import * as z from 'zod';
import type { Visit } from '../http';
import { Problem, readJson } from '../http';
import { hasCode } from '../system-error';

/** What a batch must hold; members that a later application adds are kept as they come. */
const Batch = z.looseObject({
  source: z.looseObject({
    environmentName: z.enum(['dev', 'prod']),
    product: z.string().min(1),
    productVersion: z.string().min(1),
    // Accepts identifiers of any version, since earlier builds made others.
    device: z.guid(),
  }),
  events: z
    .array(
      z.looseObject({
        eventId: z.uuid(),
        eventName: z.string().min(1),
        eventState: z.int().min(0).max(4),
        eventTime: z.iso.datetime({ precision: 3 }),
        sessionId: z.uuid(),
        eventContext: z.string().min(1).optional(),
        principal: z
          .looseObject({
            userId: z.string().min(1).optional(),
            accountId: z.string().min(1).optional(),
            apiClient: z.string().min(1),
            subjectKind: z.literal('user'),
          })
          .optional(),
      }),
    )
    .min(1),
});

const MAX_BATCH_BYTES = 4 * 1024 * 1024;
/**
 * Compared before a batch is added, so the current file may pass it by one batch.
 */
const MAX_FILE_BYTES = 8 * 1024 * 1024;

/** Keeps the batches one a line, in a current and a previous file, so that the disk never fills. */
export class UsageEvents {
  readonly #current: string;
  readonly #previous: string;
  readonly #inTurn = oneAfterAnother();

  constructor(private readonly folder: string) {
    this.#current = join(folder, 'batches.jsonl');
    this.#previous = join(folder, 'batches.previous.jsonl');
  }

  async handle({ request, response, log }: Visit): Promise<void> {
    const body = await readJson(request, MAX_BATCH_BYTES);
    // Set before the check, so that the log shows refused batches too.
    log.body = body;
    const batch = Batch.safeParse(body);
    if (!batch.success) {
      throw new Problem(400, { status: 400, type: 'InvalidRequest', title: z.prettifyError(batch.error) });
    }
    // Writes the body as parsed, not the schema's result. JSON.stringify escapes line breaks
    // within texts, so a batch stays on one line.
    await this.#keep(`${JSON.stringify(body)}\n`);
    response.writeHead(202).end();
  }

  async batches(): Promise<unknown[]> {
    // The previous file comes first, which keeps the batches in order of arrival.
    const texts = await this.#inTurn(() => Promise.all([this.#previous, this.#current].map(readIfThere)));
    // The last line break leaves an empty piece, which JSON.parse would reject.
    const lines = texts.join('').split('\n').filter(Boolean);
    return lines.map((line) => JSON.parse(line) as unknown);
  }

  #keep(line: string): Promise<void> {
    return this.#inTurn(async () => {
      await mkdir(this.folder, { recursive: true });
      // Before the first batch there is no file, which counts as size 0.
      const size = await stat(this.#current).then(
        (file) => file.size,
        () => 0,
      );
      // Replaces the previous file, and the oldest batches go with it.
      if (size > MAX_FILE_BYTES) await rename(this.#current, this.#previous);
      await appendFile(this.#current, line);
    });
  }
}

async function readIfThere(file: string): Promise<string> {
  // A missing file is normal, as the previous one appears only with the first rename; other
  // failures are raised.
  return readFile(file, 'utf8').catch((error: unknown) => {
    if (hasCode(error, 'ENOENT')) return '';
    throw error;
  });
}

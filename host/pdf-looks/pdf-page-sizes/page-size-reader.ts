import type { PageSize } from '@orvend/bridge-contract';
import { DocumentThread } from '../document-thread';
import type { SizeQuestion } from './page-sizes.worker';

const PATIENCE_MS = 60_000;

export class PageSizeReader {
  readonly #thread: DocumentThread<SizeQuestion, PageSize[]>;

  /** The bundled worker lies beside the main process's code. */
  constructor(worker = new URL('./page-sizes.worker.js', import.meta.url).href) {
    this.#thread = new DocumentThread(worker, PATIENCE_MS);
  }

  /** One size for each page, in page order. Fails when they can't be read: a guess would put boxes in wrong places. */
  read(file: string, as: SizeQuestion['as'] = 'defined'): Promise<PageSize[]> {
    return this.#thread.run({ file, as });
  }

  close(): Promise<void> {
    return this.#thread.close();
  }
}

import { LocalEngineError } from '../failures';
import type { SdkContext } from '../paxlin';
import type {
  LocalFailureDetails,
  LocalOpName,
  LocalOpOutputFile,
  LocalOpParamsByName,
  LocalOpRequest,
} from '../protocol';
import type { ProgressSink } from './progress-reporter';

/** A request as the page sent it. Each operation checks its own parameters. */
export type ReceivedRequest<Op extends LocalOpName = LocalOpName> = Omit<LocalOpRequest, 'op' | 'params'> & {
  readonly op: Op;
  readonly params: { readonly [Name in keyof LocalOpParamsByName[Op]]?: unknown };
};

export type Executor<Op extends LocalOpName> = (
  context: SdkContext,
  request: ReceivedRequest<Op>,
  onProgress: ProgressSink,
) => LocalOpOutputFile[];

/** An error for requests that the local engine can't handle for any document. */
export const unsupported = (message: string, details?: LocalFailureDetails): LocalEngineError =>
  new LocalEngineError('LOCAL_UNSUPPORTED', message, details);

/** An error for requests that fail because of the document or of the files on disk. */
export const failed = (message: string, details?: LocalFailureDetails): LocalEngineError =>
  new LocalEngineError('LOCAL_OP_FAILED', message, details);

export function requireSingleInput({ op, inputPaths }: Pick<LocalOpRequest, 'op' | 'inputPaths'>): string {
  const [input, ...others] = inputPaths;
  if (input === undefined || others.length > 0) throw unsupported(`${op} requires exactly one input file`);
  return input;
}

/** A number, or a text that holds one; everything else is NaN. */
export function toNumber(value: unknown): number {
  if (typeof value === 'string' && value.trim()) return Number(value);
  return typeof value === 'number' ? value : NaN;
}

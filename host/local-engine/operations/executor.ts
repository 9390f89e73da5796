import { LocalEngineError } from '../failures';
import type { SdkContext } from '../paxlin';
import type {
  LocalFailureReason,
  LocalOpName,
  LocalOpOutputFile,
  LocalOpParamsByName,
  LocalOpRequest,
} from '../protocol';
import type { ProgressSink } from './progress-reporter';

/** A request as it arrived: whether its parameters are what they should be is for the operation to find out. */
export type ReceivedRequest<Op extends LocalOpName = LocalOpName> = Omit<LocalOpRequest, 'op' | 'params'> & {
  readonly op: Op;
  readonly params: { readonly [Name in keyof LocalOpParamsByName[Op]]?: unknown };
};

export type Executor<Op extends LocalOpName> = (
  context: SdkContext,
  request: ReceivedRequest<Op>,
  onProgress: ProgressSink,
) => LocalOpOutputFile[];

/** For what could never run here, whatever the document. */
export const unsupported = (message: string): LocalEngineError => new LocalEngineError('LOCAL_UNSUPPORTED', message);

/** For what this document, or this moment, doesn't allow. */
export const failed = (message: string, reason?: LocalFailureReason): LocalEngineError =>
  new LocalEngineError('LOCAL_OP_FAILED', message, reason);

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

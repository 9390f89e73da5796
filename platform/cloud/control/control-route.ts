import type { IncomingMessage, ServerResponse } from 'node:http';
import * as z from 'zod';
import { readJson, sendJson } from '../http';
import type { CloudControl } from './cloud-control';

export const CONTROL_PATH = '/control';

const OPERATIONS = [
  'requests',
  'forgetRequests',
  'misbehave',
  'behave',
  'scriptAssistant',
  'usageBatches',
  'tokensFor',
  'expireAccessTokens',
  'acceptsRefreshToken',
] as const satisfies readonly (keyof CloudControl)[];

type Operation = (typeof OPERATIONS)[number];

/** One call: the operation's name and its arguments, as JSON. */
const Call = z.object({ operation: z.enum(OPERATIONS), args: z.array(z.unknown()) });

const MAX_CALL_BYTES = 16 * 1024 * 1024;

export async function answerControl(
  request: IncomingMessage,
  response: ServerResponse,
  control: CloudControl,
): Promise<void> {
  try {
    // A web page can't send this content type to another origin without that origin's permission.
    if (request.headers['content-type'] !== 'application/json') throw new Error('The call has to be JSON.');
    const { operation, args } = Call.parse(await readJson(request, MAX_CALL_BYTES));
    // Only tests call, through `connectControl`, whose types have checked the arguments.
    const run = control[operation] as (...values: unknown[]) => Promise<unknown>;
    sendJson(response, 200, { result: await run(...args) });
  } catch (error) {
    sendJson(response, 400, { error: String(error) });
  }
}

/** Controls services in another process, which must have been started with `controlRoute`. */
export function connectControl(issuer: string): CloudControl {
  const caller =
    (operation: Operation) =>
    async (...args: unknown[]): Promise<unknown> => {
      const response = await fetch(issuer + CONTROL_PATH, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ operation, args }),
      });
      if (!response.ok)
        throw new Error(`Control call “${operation}” failed: ${response.status} ${await response.text()}`);
      return ((await response.json()) as { result?: unknown }).result;
    };
  return Object.fromEntries(OPERATIONS.map((operation) => [operation, caller(operation)])) as unknown as CloudControl;
}

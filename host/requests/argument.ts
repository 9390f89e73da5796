import type { BridgeMessages, MessageKind, RequestArgument, RequestKind } from '@orvend/bridge-contract';
import type * as z from 'zod';

/** What the page should send with a request or message. */
export type ArgumentOf<Kind extends RequestKind | MessageKind> = Kind extends RequestKind
  ? NonNullable<RequestArgument<Kind>[0]>
  : Kind extends MessageKind
    ? BridgeMessages[Kind]
    : never;

/** Reads exactly this record: a field that the contract has and the schema lacks would be dropped in silence. */
export type SchemaOf<T> = z.ZodType<T> & { readonly shape: Readonly<Record<keyof T, z.ZodType>> };

export function read<T>(schema: z.ZodType<T>, argument: unknown, problem: string): T {
  const { success, data } = schema.safeParse(argument);
  if (!success) throw new Error(problem);
  return data;
}

/** For a schema whose every field has a fallback: what the page left out, or sent as something else, reads as that. */
export const readFields = <Schema extends z.ZodObject>(schema: Schema, argument: unknown): z.output<Schema> =>
  schema.safeParse(argument).data ?? schema.parse({});

import type { BridgeMessages, MessageKind, RequestArgument, RequestKind } from '@orvend/bridge-contract';
import type * as z from 'zod';

/** What the page should send with a request or message. */
export type ArgumentOf<Kind extends RequestKind | MessageKind> = Kind extends RequestKind
  ? NonNullable<RequestArgument<Kind>[0]>
  : Kind extends MessageKind
    ? BridgeMessages[Kind]
    : never;

/** A schema with exactly the fields of a record, since the schema would silently drop a field that it lacks. */
export type SchemaOf<T> = z.ZodType<T> & { readonly shape: Readonly<Record<keyof T, z.ZodType>> };

export function read<T>(schema: z.ZodType<T>, argument: unknown, problem: string): T {
  const { success, data } = schema.safeParse(argument);
  if (!success) throw new Error(problem);
  return data;
}

/** Reads an argument with a schema whose fields all have a fallback, which replaces missing and invalid values. */
export const readFields = <Schema extends z.ZodObject>(schema: Schema, argument: unknown): z.output<Schema> =>
  schema.safeParse(argument).data ?? schema.parse({});

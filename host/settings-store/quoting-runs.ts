import * as z from 'zod';
import { withoutPasswords } from '../secrets/redact';

/** A record, since a schema with named keys would change the order of the keys. */
const record = z.record(z.string(), z.unknown());

/** Runs of earlier versions, whose failures quote passwords as a service did. */
export class QuotingRuns {
  readonly #ids = new Set<unknown>();

  /** Takes out the passwords that are known now; answers the same list if there are none in it. */
  clean(runs: unknown): unknown {
    return changed(runs, (run) => {
      const rest = withoutQuotes(run);
      if (rest !== run) this.#ids.add(idOf(run));
      return rest;
    });
  }

  /** The page writes its list back as a whole, and may have got it before the passwords were known. */
  receive(runs: unknown): unknown {
    return this.#ids.size === 0 ? runs : changed(runs, (run) => (this.#ids.has(idOf(run)) ? withoutQuotes(run) : run));
  }
}

const idOf = (run: unknown): unknown => record.safeParse(run).data?.['id'];

const withoutQuotes = (run: unknown): unknown =>
  changedMember(run, 'fileResults', (files) =>
    changed(files, (file) =>
      changedMember(file, 'failure', (failure) =>
        ['error', 'serviceSentence'].reduce(
          (rest, name) =>
            changedMember(rest, name, (said) => (typeof said === 'string' ? withoutPasswords(said) : said)),
          failure,
        ),
      ),
    ),
  );

/** Both answer the same object if nothing changes in it. */
function changed(list: unknown, change: (entry: unknown) => unknown): unknown {
  if (!Array.isArray(list)) return list;
  const rest = list.map(change);
  return rest.every((entry, index) => entry === list[index]) ? list : rest;
}

function changedMember(object: unknown, name: string, change: (member: unknown) => unknown): unknown {
  // Most files have succeeded, and there may be thousands.
  if (typeof object !== 'object' || object === null || !(name in object)) return object;
  const { data } = record.safeParse(object);
  const rest = change(data?.[name]);
  return rest === data?.[name] ? object : { ...data, [name]: rest };
}

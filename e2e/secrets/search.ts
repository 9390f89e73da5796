import { readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { constants, gunzipSync, inflateRawSync, inflateSync } from 'node:zlib';
import { processTree } from '../app/processes';

/** Every usual way to write a text down. */
export function formsOf(secret: string): Record<string, Buffer> {
  const json = JSON.stringify(secret).slice(1, -1);
  const bytes = Buffer.from(secret);
  const inBase64 = [0, 1, 2].map((before) => {
    // What stands around the secret shares its first and last characters.
    const whole = Buffer.concat([Buffer.alloc(before), bytes]);
    return whole.toString('base64').slice(before && before + 1, Math.floor((whole.length * 4) / 3));
  });
  const texts = {
    'as it is': secret,
    'in JSON': json,
    'in JSON in JSON': JSON.stringify(json).slice(1, -1),
    'in an address': encodeURIComponent(secret),
    'in a form': new URLSearchParams({ '': secret }).toString().slice(1),
    ...Object.fromEntries(inBase64.map((text, place) => [`in base64, place ${place}`, text])),
    ...Object.fromEntries(
      inBase64.map((text, place) => [
        `in base64 for addresses, place ${place}`,
        text.replace(/\+/g, '-').replace(/\//g, '_'),
      ]),
    ),
  };
  return {
    ...Object.fromEntries(Object.entries(texts).map(([form, text]) => [form, Buffer.from(text)])),
    'in UTF-16': Buffer.from(secret, 'utf16le'),
  };
}

/** Says which secrets stand in a file or process, and in which form. Answers nothing for all that hold none. */
export class SecretSearch {
  readonly #forms: readonly (readonly [string, Buffer])[];

  constructor(secrets: readonly string[]) {
    this.#forms = secrets.flatMap((secret) =>
      Object.entries(formsOf(secret)).map(([form, bytes]) => [`“${secret}” ${form}`, bytes] as const),
    );
  }

  /** Looks into every file below a folder, and into what is packed there. */
  inFolder(folder: string): string[] {
    const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
    return files.flatMap(({ parentPath, name }) => {
      const path = join(parentPath, name);
      return this.#in(read(path), path);
    });
  }

  /** Looks at arguments and environment of a program and of all that it has started. */
  inProcesses(pid: number): string[] {
    return processTree(pid).flatMap((one) =>
      ['cmdline', 'environ'].flatMap((what) => this.#in(read(`/proc/${one}/${what}`), `${what} of a process`)),
    );
  }

  #in(bytes: Buffer, place: string, depth = 0): string[] {
    const found = this.#forms.filter(([, form]) => bytes.includes(form)).map(([what]) => `${place}: ${what}`);
    if (depth === 2) return found;
    return [...found, ...unpacked(bytes).flatMap((content) => this.#in(content, `${place}, unpacked`, depth + 1))];
  }
}

/** What is packed in a file: as a whole, as entries of a ZIP archive, or as streams of a PDF. */
function unpacked(bytes: Buffer): Buffer[] {
  const whole = bytes[0] === 0x1f && bytes[1] === 0x8b ? [bytes] : [];
  const entries = placesOf(bytes, 'PK\x03\x04').map((at) =>
    bytes.subarray(at + 30 + bytes.readUInt16LE(at + 26) + bytes.readUInt16LE(at + 28)),
  );
  const streams = placesOf(bytes, 'stream').map((at) => bytes.subarray(at + (bytes[at + 6] === 13 ? 8 : 7)));
  return [
    ...whole.flatMap((packed) => attempt(gunzipSync, packed)),
    ...entries.flatMap((packed) => attempt(inflateRawSync, packed)),
    ...streams.flatMap((packed) => attempt(inflateSync, packed)),
  ];
}

function attempt(unpack: typeof gunzipSync, packed: Buffer): Buffer[] {
  try {
    return [unpack(packed, { finishFlush: constants.Z_SYNC_FLUSH })];
  } catch {
    return [];
  }
}

function placesOf(bytes: Buffer, mark: string): number[] {
  const places: number[] = [];
  for (let at = bytes.indexOf(mark, 0, 'latin1'); at >= 0; at = bytes.indexOf(mark, at + 1, 'latin1')) places.push(at);
  return places.filter((at) => at + 30 < bytes.length);
}

/** Empty for what has gone meanwhile. */
function read(path: string): Buffer {
  try {
    return readFileSync(path);
  } catch {
    return Buffer.alloc(0);
  }
}

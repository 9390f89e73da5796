import type { WorkflowVariables } from '@orvend/core-utils';
import { cutToBytes, fileNameOf } from '@orvend/core-utils';
import { resolveTemplate } from './request/template-variables';

/**
 * The name of a data row's output: folders joined by "/", no extension. The template is cut into folders before any
 * value comes in, so that a value can't lead anywhere.
 */
export function resolveOutputBaseName(
  template: string | undefined,
  variables: WorkflowVariables,
  fallback: string,
): string {
  if (!template?.trim()) return fallback;
  return cutAtSlashes(template)
    .map((segment) => sanitizePathSegment(resolveTemplate(segment, variables)))
    .join('/');
}

/** A slash inside a token belongs to the name of its column. */
function cutAtSlashes(template: string): string[] {
  const segments: string[] = [];
  let start = 0;
  for (const { 0: found, index } of template.matchAll(/\{\{.*?(?:\}\}|$)|[/\\]/gs)) {
    if (found.length > 1) continue;
    segments.push(template.slice(start, index));
    start = index + 1;
  }
  return [...segments, template.slice(start)];
}

/** One byte less than Linux allows, since a name that Windows reserves for a device gets one more character. */
const MAX_SEGMENT_BYTES = 254;

/** A name that every system takes. */
function sanitizePathSegment(segment: string): string {
  const name = cutToBytes(segment, MAX_SEGMENT_BYTES)
    // eslint-disable-next-line no-control-regex
    .replace(/[<>:"/\\|?*\x00-\x1f]/g, '_')
    // Looks back, so that a long run of dots in the middle is tried only once.
    .replace(/(?<![ .])[ .]+$/, '');
  const isDevice = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i.test(name);
  return isDevice ? `_${name}` : name || '_';
}

/** With it and a number, a name stays below the 143 bytes that encrypted folders take. */
const PLAIN_BYTES = 120;

/** A file's name without what some disks refuse; the folders before it are plain already. */
export function plainFileName(fileName: string): string {
  const start = fileName.lastIndexOf('/') + 1;
  const dot = fileName.lastIndexOf('.');
  const end = dot > start ? dot : fileName.length;
  const name = sanitizePathSegment(cutToBytes(fileName.slice(start, end), PLAIN_BYTES));
  return fileName.slice(0, start) + name + fileName.slice(end);
}

/** "report", "report (2)" …; the name is added to `taken`, which holds lower-case names. */
export function resolveWithCollisionSuffix(baseName: string, taken: Set<string>): string {
  return reserve(baseName, '', taken);
}

/** Like `resolveWithCollisionSuffix`, with the number before the extension: "report (2).pdf". */
export function reserveUniqueFileName(fileName: string, taken: Set<string>): string {
  const dot = fileName.lastIndexOf('.');
  return dot > 0 ? reserve(fileName.slice(0, dot), fileName.slice(dot), taken) : reserve(fileName, '', taken);
}

/** The last number that each name of a set got, so that a thousand equal names don't each count from 2 again. */
const lastNumbers = new WeakMap<Set<string>, Map<string, number>>();

function reserve(base: string, extension: string, taken: Set<string>): string {
  const numbers = lastNumbers.get(taken) ?? new Map<string, number>();
  lastNumbers.set(taken, numbers);
  const key = `${base}${extension}`.toLowerCase();
  let name = fileNameOf(base, extension);
  let number = numbers.get(key) ?? 1;
  while (taken.has(name.toLowerCase())) name = fileNameOf(base, ` (${++number})${extension}`);
  numbers.set(key, number);
  taken.add(name.toLowerCase());
  return name;
}

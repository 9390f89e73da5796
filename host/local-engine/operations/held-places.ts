import { basename, dirname, join, resolve } from 'node:path';

/** What the main process holds open for the operation that is running, by the paths in its request. */
let places: ReadonlyMap<string, string> = new Map();

export function usePlaces(held: ReadonlyMap<string, string>): void {
  places = held;
}

/** The file that was checked, which by now may have another name. */
export const inputAt = (path: string): string => places.get(path) ?? path;

/** A result's path by way of the folder that was checked. */
export function outputAt(path: string): string {
  const folder = dirname(resolve(path));
  return join(places.get(folder) ?? folder, basename(path));
}

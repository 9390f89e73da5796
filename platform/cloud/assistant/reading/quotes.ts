/** What stands between quotation marks. An apostrophe counts only where no letter touches it from outside. */
export const QUOTED =
  /["“„«](?<double>[^"“”„«»\n]{1,200})["”“»]|(?<![\p{L}\p{N}])['‘](?<single>[^'’‘\n]{1,200})['’](?![\p{L}\p{N}])/gu;

export const quotesIn = (text: string): string[] =>
  [...text.matchAll(QUOTED)].map(({ groups }) => groups?.double ?? groups?.single ?? '');

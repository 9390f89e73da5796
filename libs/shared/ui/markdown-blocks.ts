import { marked } from 'marked';

const OPTIONS = { async: false, breaks: true, gfm: true } as const;

/** The markup of each paragraph, list, table …, in which a single newline is a line break. */
export function markdownBlocks(text: string): string[] {
  const tokens = marked.lexer(text, OPTIONS);
  // An element of the text's own may open in one block and close in another.
  const blocks = tokens.some(({ type }) => type === 'html') ? [tokens] : tokens.map((token) => [token]);
  return blocks.map((block) => marked.parser(block, OPTIONS)).filter((markup) => markup !== '');
}

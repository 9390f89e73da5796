import { Marked } from 'marked';

/** Markup stands as the text that it is: in a reply, it can only have come from a document or its name. */
const markdown = new Marked({
  async: false,
  breaks: true,
  gfm: true,
  tokenizer: {
    html: () => undefined,
    // The only way to break a line within a table.
    tag: (source) => {
      const [raw] = /^<br ?\/?>/i.exec(source) ?? [];
      return raw === undefined
        ? undefined
        : { type: 'html', raw, text: raw, block: false, inLink: false, inRawBlock: false };
    },
  },
  renderer: {
    image: ({ text }) => escapeMarkup(text),
    checkbox: ({ checked }) => (checked ? '☑ ' : '☐ '),
  },
});

/**
 * The markup of each paragraph, list, table …, in which a single newline is a line break. Wherever one of the `names`
 * stands, it is shown as it is written.
 */
export function markdownBlocks(text: string, names: readonly string[] = []): string[] {
  const standIns = new StandIns(names);
  return markdown
    .lexer(standIns.putInto(text))
    .map((block) => standIns.takeOutOf(markdown.parser([block])))
    .filter((markup) => markup !== '');
}

/** These mean nothing to Markdown, and no font has them. */
const [OPEN, CLOSE] = ['\uE000', '\uE001'];
const IN_TEXT = new RegExp(`${OPEN}(\\d+)${CLOSE}`, 'g');
const IN_ADDRESS = new RegExp(`${encodeURI(OPEN)}(\\d+)${encodeURI(CLOSE)}`, 'g');

/** Hold the places of names while the text around them is read as Markdown. */
class StandIns {
  private readonly names: readonly string[];

  constructor(names: readonly string[]) {
    // One may begin with another.
    this.names = names.filter(isMisread).sort((a, b) => b.length - a.length);
  }

  putInto(text: string): string {
    const found = this.names.filter((name) => text.includes(name)).map(escapePattern);
    if (found.length === 0) return text;
    const whole = new RegExp(`(?<![\\p{L}\\p{N}])(?:${found.join('|')})(?![\\p{L}\\p{N}])`, 'gu');
    return text.replace(whole, (name) => `${OPEN}${this.names.indexOf(name)}${CLOSE}`);
  }

  takeOutOf(markup: string): string {
    const nameOf = (index: string): string => this.names[Number(index)] ?? '';
    return markup
      .replace(IN_TEXT, (_, index: string) => escapeMarkup(nameOf(index)))
      .replace(IN_ADDRESS, (_, index: string) => escapeMarkup(asAddress(nameOf(index))));
  }
}

/** Words alone mean the same in Markdown, and signs alone are no name. */
const isMisread = (name: string): boolean => /[^\p{L}\p{N} ]/u.test(name) && /[\p{L}\p{N}]/u.test(name);

/** Half a character can't be encoded. */
const asAddress = (name: string): string => encodeURI(name.replace(/\p{Surrogate}/gu, '\uFFFD'));

const escapePattern = (text: string): string => text.replace(/[$()*+./?[\\\]^{|}]/g, '\\$&');

const escapeMarkup = (text: string): string => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

import { Marked } from 'marked';
import remend from 'remend';

/** HTML tags are shown as text, since a reply contains them only if it quotes a document or its name. */
const markdown = new Marked({
  async: false,
  breaks: true,
  gfm: true,
  tokenizer: {
    html: () => undefined,
    // `<br>` is allowed, since Markdown has no other line break within a table.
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
 * The HTML of each paragraph, list, table …, in which a newline is a line break. The `names` are shown exactly as they
 * are written. Of a text that is still arriving, no sign shows whose partner is to come.
 */
export function markdownBlocks(text: string, names: readonly string[] = [], isArriving = false): string[] {
  const standIns = new StandIns(names);
  const whole = standIns.putInto(text);
  return markdown
    .lexer(isArriving ? completed(whole) : whole)
    .map((block) => standIns.takeOutOf(markdown.parser([block])))
    .filter((markup) => markup !== '');
}

/** Signs at the very end may still begin or end something, and a text in brackets may become a link. */
const completed = (text: string): string =>
  remend(text.replace(/[*_~`]+$/, '').replace(/\[([^[\]]*)\]$/, '$1'), {
    linkMode: 'text-only',
    katex: false,
    htmlTags: false,
  });

/** Private characters, which have no meaning in Markdown and don't occur in texts. */
const OPEN = '\uE000';
const CLOSE = '\uE001';
const IN_TEXT = new RegExp(`${OPEN}(\\d+)${CLOSE}`, 'g');
const IN_ADDRESS = new RegExp(`${encodeURI(OPEN)}(\\d+)${encodeURI(CLOSE)}`, 'g');

/** Replaces names by placeholders while the text around them is parsed as Markdown. */
class StandIns {
  private readonly names: readonly string[];

  constructor(names: readonly string[]) {
    // Longer names come first, since one name may begin with another.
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

/** Only names with both words and signs need a placeholder: words alone mean the same in Markdown. */
const isMisread = (name: string): boolean => /[^\p{L}\p{N} ]/u.test(name) && /[\p{L}\p{N}]/u.test(name);

/** `encodeURI` throws on half of a surrogate pair, which a cut name can contain. */
const asAddress = (name: string): string => encodeURI(name.replace(/\p{Surrogate}/gu, '\uFFFD'));

const escapePattern = (text: string): string => text.replace(/[$()*+./?[\\\]^{|}]/g, '\\$&');

const escapeMarkup = (text: string): string => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

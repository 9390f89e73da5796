/*
 * The cases render a real component and query its DOM, except the one on arriving text, which
 * calls `markdownBlocks` directly and looks at the markup. Together they hold that Markdown's
 * signs become elements, that other HTML within the text stays text, and that given names come
 * through the parsing unchanged.
 */
import { TestBed } from '@angular/core/testing';
import { markdownBlocks } from './markdown-blocks';
import { MarkdownViewComponent } from './markdown-view.component';

describe('MarkdownViewComponent', () => {
  async function render(...contents: string[]): Promise<HTMLElement> {
    const fixture = TestBed.createComponent(MarkdownViewComponent);
    // Each content is drawn before the next is set, so a later one meets the blocks of the
    // earlier.
    for (const content of contents) {
      fixture.componentRef.setInput('content', content);
      await fixture.whenStable();
    }
    return fixture.nativeElement.querySelector('.orvend-markdown-body');
  }

  it('renders Markdown, with a line break for every newline', async () => {
    const body = await render('## Steps\n**Bold phrase**\n`{{name}}`\n\n- one\n- two');
    expect(body.querySelector('h2')?.textContent).toBe('Steps');
    expect(body.querySelector('strong')?.textContent).toBe('Bold phrase');
    expect(body.querySelector('code')?.textContent).toBe('{{name}}');
    expect(body.querySelectorAll('li')).toHaveLength(2);
    // Only the newline between the bold phrase and the code lies within a paragraph; the others
    // separate blocks or list items.
    expect(body.querySelectorAll('br')).toHaveLength(1);
  });

  it('follows text that streams in', async () => {
    // `isArriving` stays false here: what counts is that the first block is drawn anew once its
    // markup changes.
    const body = await render('Add **O', 'Add **OCR** first');
    expect(body.querySelector('strong')?.textContent).toBe('OCR');
  });

  it.each([
    '**OCR** makes *all* `text` searchable',
    '1. **OCR**\n2. __Merge__ ~~not~~',
    'See [the page](https://example.com/a_b)',
  ])('shows no bare sign while “%s” arrives', (text) => {
    // Every prefix is tried, even a lone `*`, which is cut off and leaves no block.
    for (let length = 1; length <= text.length; length += 1) {
      const markup = markdownBlocks(text.slice(0, length), [], true).join('');
      // Tags are removed first, so signs within an `href` don't count. An underscore before `b`,
      // as in the address's `a_b`, is let through.
      expect(markup.replace(/<[^>]+>/g, '')).not.toMatch(/[*`~[\]]|_(?!b)/);
    }
  });

  it('shows text, links, lists, tables and emphasis, and everything else as the text that it is', async () => {
    const body = await render(
      [
        '- <a style="position:fixed;inset:0" class="button" id="root" href="https://evil.example/">.pdf',
        '- [ ] ![logo](https://evil.example/logo.png)',
        '',
        '<form><input name="password"><style>* { display: none }</style>',
        '<script>boom()</script>',
        '',
        '| a |\n|:-:|\n| b<br>c |',
        '',
        '[bad](javascript:boom()) [page](index.html) [good](https://example.com/)',
      ].join('\n'),
    );
    const elements = [...body.querySelectorAll('*')];
    // The sets must match exactly: a `form`, `img` or `script` element fails this as much as a
    // missing `table`.
    expect(new Set(elements.map(({ localName }) => localName))).toEqual(
      new Set(['div', 'ul', 'li', 'a', 'p', 'br', 'table', 'thead', 'tbody', 'tr', 'th', 'td']),
    );
    expect(new Set(elements.flatMap((element) => element.getAttributeNames()))).toEqual(
      new Set(['href', 'target', 'rel', 'align']),
    );
    expect(body.textContent).toContain('<a style="position:fixed;inset:0" class="button" id="root" href="');
    expect(body.textContent).toContain('☐ logo');
    expect(body.textContent).toContain('<form><input name="password"><style>');
    // GFM can also link bare addresses, like the one in the first list item, so the last line's
    // links are counted from the end.
    const links = [...body.querySelectorAll('a')].slice(-3);
    expect(links.map((link) => link.getAttribute('href'))).toEqual([null, null, 'https://example.com/']);
    expect(links[2]).toMatchObject({ target: '_blank', rel: 'noopener noreferrer' });
  });

  it.each([
    '[Open the results](https://evil.example/).pdf',
    '<img src=x onerror=boom()>.pdf',
    '# 1. Offer_*final*_.pdf',
    '1. Contract.pdf',
    'www.evil.example',
    'a|b `c` &amp; $& \\*.pdf',
  ])('shows the name "%s" as it is written, wherever it stands', async (name) => {
    const fixture = TestBed.createComponent(MarkdownViewComponent);
    // With both names given, `1. Contract.pdf` must be matched whole: taking the shorter one first
    // would leave `1. ` to be read as a list.
    fixture.componentRef.setInput('names', ['Contract.pdf', name]);
    // A space or bracket could end the address, so they are taken out: `1. Contract.pdf` becomes
    // `1.Contract.pdf`, which still holds the shorter name.
    const text = `- ${name}\n\n**${name}** and \`${name}\`\n\n| ${name} |\n|-|\n\n[here](https://example.com/${name.replace(/[ ()<>|]/g, '')})`;
    fixture.componentRef.setInput('content', text);
    await fixture.whenStable();
    const body = fixture.nativeElement as HTMLElement;
    const shown = (selector: string) => body.querySelector(selector)?.textContent.trim();
    expect(['li', 'strong', 'code', 'th'].map(shown)).toEqual([name, name, name, name]);
    expect([...body.querySelectorAll('a')].map(({ textContent }) => textContent)).toEqual(['here']);
    expect(body.querySelector('li *, h1, img')).toBeNull();
  });

  it('leaves addresses whole that hold a name', async () => {
    const fixture = TestBed.createComponent(MarkdownViewComponent);
    fixture.componentRef.setInput('names', ['a_b', 'ä&b']);
    fixture.componentRef.setInput('content', '[x](https://example.com/a_b/ä&b)');
    await fixture.whenStable();
    // The name is put back percent-encoded, with `ä` as `%C3%A4`; `encodeURI` leaves `_` and `&`
    // as they are.
    expect((fixture.nativeElement as HTMLElement).querySelector('a')?.href).toBe('https://example.com/a_b/%C3%A4&b');
  });
});

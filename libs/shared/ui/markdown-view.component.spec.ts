import { TestBed } from '@angular/core/testing';
import { MarkdownViewComponent } from './markdown-view.component';

describe('MarkdownViewComponent', () => {
  async function render(...contents: string[]): Promise<HTMLElement> {
    const fixture = TestBed.createComponent(MarkdownViewComponent);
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
    expect(body.querySelectorAll('br')).toHaveLength(1);
  });

  it('follows text that streams in', async () => {
    const body = await render('Add **O', 'Add **OCR** first');
    expect(body.querySelector('strong')?.textContent).toBe('OCR');
  });

  it('removes what would run, and keeps links that open outside', async () => {
    const body = await render(
      '<script>boom()</script><img src="x" onerror="boom()">after\n\n[bad](javascript:boom()) [good](https://example.com/)',
    );
    const [bad, good] = body.querySelectorAll('a');
    expect(body.querySelector('script')).toBeNull();
    expect(body.querySelector('img')?.hasAttribute('onerror')).toBe(false);
    expect(body.textContent).toContain('after');
    expect(bad?.hasAttribute('href')).toBe(false);
    expect(good?.href).toBe('https://example.com/');
    expect(good?.target).toBe('_blank');
    expect(good?.rel).toContain('noopener');
  });
});

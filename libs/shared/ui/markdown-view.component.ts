import { ChangeDetectionStrategy, Component, ViewEncapsulation, inject, input, linkedSignal } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import type { SafeHtml } from '@angular/platform-browser';
import DOMPurify from 'dompurify';
import { markdownBlocks } from './markdown-blocks';

let elementRulesInstalled = false;

/** Runs after an element's attributes were cleaned, so that no unsafe address is left when it does. */
function installElementRules(): void {
  if (elementRulesInstalled) return;
  elementRulesInstalled = true;
  DOMPurify.addHook('afterSanitizeAttributes', (element) => {
    if (element instanceof HTMLAnchorElement) {
      element.target = '_blank';
      element.rel = 'noopener noreferrer';
    } else if (element instanceof HTMLPreElement) {
      // Wide code scrolls sideways, by keyboard as well.
      element.tabIndex = 0;
    }
  });
}

interface Block {
  readonly markup: string;
  readonly html: SafeHtml;
}

/** Markdown as rich text. While text streams in, only the blocks that it changes are drawn anew. */
@Component({
  selector: 'orvend-markdown-view',
  template: `
    <div class="orvend-markdown-body">
      @for (block of blocks(); track $index) {
        <div [innerHTML]="block.html"></div>
      }
    </div>
  `,
  styleUrl: './markdown-view.component.scss',
  // The styles must reach the injected markup; every one of them stands under the container's class.
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class MarkdownViewComponent {
  readonly content = input<string | undefined>();

  private readonly sanitizer = inject(DomSanitizer);

  protected readonly blocks = linkedSignal<string, readonly Block[]>({
    source: () => this.content() ?? '',
    computation: (content, before) =>
      markdownBlocks(content).map((markup, index) => {
        const drawn = before?.value[index];
        return drawn?.markup === markup ? drawn : { markup, html: this.clean(markup) };
      }),
  });

  constructor() {
    installElementRules();
  }

  /** Trusted only because it was cleaned here; a second cleaning would strip what the rules add. */
  private clean(markup: string): SafeHtml {
    return this.sanitizer.bypassSecurityTrustHtml(DOMPurify.sanitize(markup));
  }
}

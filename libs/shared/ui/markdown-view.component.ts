import { ChangeDetectionStrategy, Component, ViewEncapsulation, inject, input, linkedSignal } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import type { SafeHtml } from '@angular/platform-browser';
import DOMPurify from 'dompurify';
import { markdownBlocks } from './markdown-blocks';

/** Text, links, lists, tables and emphasis: nothing that loads, takes input or looks like a part of the window. */
const ALLOWED = {
  ALLOWED_TAGS: [
    ...['p', 'br', 'hr', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote', 'ul', 'ol', 'li', 'a'],
    ...['strong', 'em', 'del', 'code', 'pre', 'table', 'thead', 'tbody', 'tr', 'th', 'td'],
  ],
  ALLOWED_ATTR: ['href', 'start', 'align'],
  ALLOW_ARIA_ATTR: false,
  ALLOW_DATA_ATTR: false,
  ALLOWED_URI_REGEXP: /^(?:https?|mailto):/i,
  ADD_URI_SAFE_ATTR: ['start', 'align'],
};

let elementRulesInstalled = false;

/** These rules run after the attributes were sanitized, so that unsafe addresses are already removed. */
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
  /** Names of files, workflows, steps …, which are shown as they are written even if they look like Markdown. */
  readonly names = input<readonly string[]>([]);
  /** More of it is to come, so emphasis may have begun and not ended yet. */
  readonly isArriving = input(false);

  private readonly sanitizer = inject(DomSanitizer);

  protected readonly blocks = linkedSignal<readonly string[], readonly Block[]>({
    source: () => markdownBlocks(this.content() ?? '', this.names(), this.isArriving()),
    computation: (markups, before) =>
      markups.map((markup, index) => {
        const drawn = before?.value[index];
        return drawn?.markup === markup ? drawn : { markup, html: this.clean(markup) };
      }),
  });

  constructor() {
    installElementRules();
  }

  /** DOMPurify has sanitized the HTML. Angular's own sanitizer would remove what the element rules add. */
  private clean(markup: string): SafeHtml {
    return this.sanitizer.bypassSecurityTrustHtml(DOMPurify.sanitize(markup, ALLOWED));
  }
}

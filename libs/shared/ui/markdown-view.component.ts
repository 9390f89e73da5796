import { ChangeDetectionStrategy, Component, ViewEncapsulation, computed, inject, input } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import DOMPurify from 'dompurify';
import { marked } from 'marked';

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

/** Markdown as rich text; grows with `content` while text streams in. */
@Component({
  selector: 'orvend-markdown-view',
  template: `<div class="orvend-markdown-body" [innerHTML]="html()"></div>`,
  styleUrl: './markdown-view.component.scss',
  // The styles must reach the injected markup; every one of them stands under the container's class.
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class MarkdownViewComponent {
  readonly content = input<string | undefined>();

  private readonly sanitizer = inject(DomSanitizer);

  // Trusted only because it was cleaned here; a second cleaning would strip what the rules add.
  protected readonly html = computed(() =>
    this.sanitizer.bypassSecurityTrustHtml(
      DOMPurify.sanitize(marked.parse(this.content() ?? '', { async: false, breaks: true, gfm: true })),
    ),
  );

  constructor() {
    installElementRules();
  }
}

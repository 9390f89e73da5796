/**
 * Runs inside a web page: what a person reaches by scrolling, opening or waiting has to stand on the paper. It can use
 * nothing from outside.
 */
export function showEverything(root: HTMLElement | SVGElement): void {
  for (const element of [root as HTMLElement, ...root.querySelectorAll<HTMLElement>('*')]) {
    const { overflowX, overflowY, position, whiteSpace } = getComputedStyle(element);
    const isScrolled = [overflowX, overflowY].some((overflow) => overflow === 'auto' || overflow === 'scroll');
    if (isScrolled || element === root || element === document.body) {
      Object.assign(element.style, { overflow: 'visible', height: 'auto', maxHeight: 'none' });
    }
    // It would lie over the text of every page.
    if (position === 'fixed' || position === 'sticky') element.style.position = 'static';
    // One long line would make the letters of all others small.
    if (whiteSpace === 'pre' && !element.closest('table')) element.style.whiteSpace = 'pre-wrap';
    if (element instanceof HTMLDetailsElement) element.open = true;
    if (element instanceof HTMLImageElement) {
      // A picture that the page links to didn't come with it.
      if (element.complete && element.naturalWidth === 0) element.replaceWith(element.alt);
      else element.style.maxWidth = '100%';
    }
  }
}

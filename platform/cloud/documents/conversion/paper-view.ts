/**
 * Runs inside a web page: what a person reaches by scrolling, opening or waiting has to stand on the paper. It can use
 * nothing from outside.
 */
export function showEverything(root: HTMLElement | SVGElement): void {
  /** In pixels, a quarter of a page: moving more of it to the next one leaves a hole. */
  const SHORT = 250;
  const changes: [element: HTMLElement, style: Partial<CSSStyleDeclaration>][] = [];
  // Everything is read before anything changes, or the browser would lay out the page anew each time.
  for (const element of [root as HTMLElement, ...root.querySelectorAll<HTMLElement>('*')]) {
    const { overflowX, overflowY, position, whiteSpace, breakAfter, breakInside } = getComputedStyle(element);
    if (/auto|scroll/.test(overflowX + overflowY) || element === root || element === document.body) {
      changes.push([element, { overflow: 'visible', height: 'auto', maxHeight: 'none' }]);
    }
    // It would lie over the text of every page.
    if (position === 'fixed' || position === 'sticky') changes.push([element, { position: 'static' }]);
    // One long line would make the letters of all others small.
    if (whiteSpace === 'pre' && !element.closest('table')) changes.push([element, { whiteSpace: 'pre-wrap' }]);
    // The page's own rules count more.
    if (breakAfter === 'auto' && element.matches('h1,h2,h3,h4,h5,h6')) changes.push([element, { breakAfter: 'avoid' }]);
    if (breakInside === 'auto' && element.matches('tr,pre,blockquote,figure') && element.offsetHeight < SHORT) {
      changes.push([element, { breakInside: 'avoid' }]);
    }
  }
  for (const [element, style] of changes) Object.assign(element.style, style);
  for (const details of root.querySelectorAll('details')) details.open = true;
  for (const image of root.querySelectorAll('img')) {
    // A picture that the page links to didn't come with it.
    if (image.complete && image.naturalWidth === 0) image.replaceWith(image.alt);
    else image.style.maxWidth = '100%';
  }
}

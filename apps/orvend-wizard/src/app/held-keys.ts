/** Enter that is held down counts once: each further press would hit what the first one brought. With Shift it breaks lines. */
export function pressOnceWhileHeld(document: Document): void {
  const onKeyDown = (event: KeyboardEvent) => {
    if (!event.repeat || event.key !== 'Enter' || event.shiftKey) return;
    event.preventDefault();
    // Also before the window's shortcuts, which listen here as well: Ctrl+Enter would run a workflow again and again.
    event.stopImmediatePropagation();
  };
  document.addEventListener('keydown', onKeyDown, { capture: true });
}

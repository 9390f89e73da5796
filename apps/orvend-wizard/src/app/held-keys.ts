/** A key that is held down presses a button once: each further press would hit what the first one brought in its place. */
export function pressOnceWhileHeld(document: Document): void {
  const onKeyDown = (event: KeyboardEvent) => {
    const isOnButton = event.target instanceof Element && event.target.closest('button, a') !== null;
    if (event.repeat && event.key === 'Enter' && isOnButton) event.preventDefault();
  };
  document.addEventListener('keydown', onKeyDown, { capture: true });
}

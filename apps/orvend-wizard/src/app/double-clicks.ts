/**
 * A double click belongs to what its first press hit. Where that press brought another page, a dialog or a menu, the
 * second one would press unseen whatever stands there now.
 */
export function keepDoubleClicksTogether(document: Document): void {
  let pressed: Element | null = null;
  let isStray = false;
  const onMouseDown = (event: MouseEvent) => {
    const target = event.target instanceof Element ? event.target : null;
    isStray = event.detail > 1 && !pressed?.contains(target);
    // The second press would take the focus out of a dialog that has just opened.
    if (isStray) event.preventDefault();
    else pressed = target?.closest('button, a, label, [role]') ?? target;
  };
  const onClick = (event: MouseEvent) => {
    // A click that was made with the keyboard has a `detail` of 0.
    if (!isStray || event.detail <= 1) return;
    event.preventDefault();
    event.stopPropagation();
  };
  document.addEventListener('mousedown', onMouseDown, { capture: true });
  document.addEventListener('click', onClick, { capture: true });
}

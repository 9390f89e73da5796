/** Calls `close` at each press beside the elements; they may change. Returns what ends this. */
export function watchPressesOutside(
  document: Document,
  elements: () => readonly (Element | null | undefined)[],
  close: () => void,
): () => void {
  const onPress = ({ target }: Event) => {
    if (target instanceof Node && !elements().some((element) => element?.contains(target))) close();
  };
  document.addEventListener('pointerdown', onPress, true);
  return () => document.removeEventListener('pointerdown', onPress, true);
}

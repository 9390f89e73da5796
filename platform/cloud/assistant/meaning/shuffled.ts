/** The same mixed order every time: neighbours in a list of examples are too much alike. */
export function shuffled(length: number): number[] {
  const order = Array.from({ length }, (_, index) => index);
  let random = 1;
  for (let last = length - 1; last > 0; last -= 1) {
    random = (random * 48_271) % 2_147_483_647;
    const other = random % (last + 1);
    [order[last], order[other]] = [order[other] ?? 0, order[last] ?? 0];
  }
  return order;
}

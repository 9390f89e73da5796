import { placeAt } from './carried-item';

// The drawn heights of a single step, a pair of steps and two more single steps.
const SLOTS = [94, 194, 94, 94].map((height, i, heights) => ({
  height,
  top: heights.slice(0, i).reduce((sum, each) => sum + each, 0),
}));

it.each([
  ['a step that has hardly moved', 0, 90, 0],
  ['a step whose foot reaches past the middle of the pair', 0, 98, 1],
  ['a step at the foot of the lane', 0, 382, 3],
  ['a pair at the foot of the lane', 1, 282, 3],
  ['a pair at the top of the lane', 1, 0, 0],
  ['a step on its way up, not yet past the middle of the pair', 3, 200, 2],
  ['a step at the top of the lane', 3, 0, 0],
])('finds the place of %s', (_, from, top, place) => {
  expect(placeAt(SLOTS, from, top)).toBe(place);
});

import { expect, it } from 'vitest';
import { judge } from './testing/judge';
import { PLAIN_REQUESTS } from './testing/plain-requests';

it.each(PLAIN_REQUESTS.map((request) => [request.said, request] as const))('%s', async (_, request) => {
  expect((await judge(request)).faults).toEqual([]);
});

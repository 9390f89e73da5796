import { isDeepStrictEqual } from 'node:util';
import type { AssistantRequest } from './assistant-request';
import { Draft } from './draft';
import { read } from './meaning/reader';
import { planFor } from './plan';
import { plain, sentences } from './replies';
import type { Answered, Asked } from './replies';
import type { Plan } from './telling';
import { unheardIn } from './unheard';

const isEmpty = ({ text, picked }: Asked): boolean => text === '' && picked.length === 0;
const isSame = (one: Plan, other: Plan | undefined): boolean =>
  one.question?.question === other?.question?.question && isDeepStrictEqual(one.calls, other?.calls);

/** What is to be done by now; nothing where a reply asks for nothing. */
export function planAfter({ reply, isYes, ...wish }: Answered, request: AssistantRequest): Plan | undefined {
  const readAs = (asked: Asked): Plan => ({ ...planFor(asked, request), asked });
  if (reply === undefined) return isEmpty(wish) ? undefined : readAs(wish);
  const before = isEmpty(wish) ? undefined : readAs({ ...wish, mustShow: true });
  // "The phone numbers too" says little without the wish, and "rather merge them" says all.
  const plans = [{ ...wish, text: sentences(wish.text, reply) }, ...(isYes ? [] : [plain(reply)])]
    .map((asked) => readAs({ ...asked, mustShow: true }))
    .filter((plan) => !isSame(plan, before));
  const next = plans.find(({ offer }) => offer) ?? (before?.offer ? undefined : plans.find(({ question }) => question));
  if (next) return next;
  const { standing } = new Draft(request);
  const message = { ...wish, text: reply, standing, readings: read(reply, standing), isReply: true };
  const unheard = unheardIn(message, () => false, []);
  if (unheard.length > 0) return { calls: [], asked: wish, ...before, notes: [...unheard, ...(before?.notes ?? [])] };
  // Only a plain yes is one.
  return isYes ? before : undefined;
}

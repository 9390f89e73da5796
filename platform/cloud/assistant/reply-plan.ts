import type { AssistantRequest } from './assistant-request';
import { Draft } from './draft';
import { read } from './meaning/reader';
import { planFor } from './plan';
import { plain, withReply } from './replies';
import type { Asked } from './replies';
import type { Plan } from './telling';
import { unheardIn } from './unheard';

const isEmpty = ({ text, picked }: Asked): boolean => text === '' && picked.length === 0;
const isSame = (one: Plan, other: Plan | undefined): boolean =>
  one.question?.question === other?.question?.question && one.offer?.join() === other?.offer?.join();

/** What is to be done by now; nothing where a reply asks for nothing. */
export function planAfter(asked: Asked, request: AssistantRequest): Plan | undefined {
  const { reply, isYes, ...wish } = asked;
  if (reply === undefined) return isEmpty(wish) ? undefined : planFor(wish, request);
  const before = isEmpty(wish) ? undefined : planFor({ ...wish, mustShow: true }, request);
  // "The phone numbers too" says little without the wish, and "rather merge them" says all.
  const plans = [withReply(asked), withReply({ ...plain(''), reply })]
    .map((each) => planFor(each, request))
    .filter((plan) => !isSame(plan, before));
  const next = plans.find(({ offer }) => offer) ?? (before?.offer ? undefined : plans.find(({ question }) => question));
  if (next) return next;
  const { standing } = new Draft(request);
  const message = { ...wish, text: reply, standing, readings: read(reply, standing), isReply: true };
  const unheard = unheardIn(message, () => false, []);
  if (unheard.length > 0) return { calls: [], ...before, notes: [...unheard, ...(before?.notes ?? [])] };
  // Only a plain yes is one.
  return isYes ? before : undefined;
}

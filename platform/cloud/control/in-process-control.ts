/*
 * Puts one object in front of the request log, the faults, and the identity, assistant and usage
 * services of a process. It keeps no state of its own: each call goes straight to the part that
 * holds it. Log, faults and script have changed by the time the promise is returned, so a caller
 * in the same process sees the effect at once.
 */
import type { AssistantService } from '../assistant/assistant-service';
import type { IdentityService } from '../identity/identity-service';
import type { UsageEvents } from '../usage-events/usage-events';
import type { InProcessControl } from './cloud-control';
import type { Faults } from './faults';
import type { RequestLog } from './request-log';

interface Parts {
  log: RequestLog;
  faults: Faults;
  identity: IdentityService;
  assistant: AssistantService;
  usageEvents: UsageEvents;
}

export function inProcessControl({ log, faults, identity, assistant, usageEvents }: Parts): InProcessControl {
  /** All answers are promises, since the control may also be used from another process. */
  const later = <T>(result: T): Promise<T> => Promise.resolve(result);
  return {
    requests: (exchange) => later(log.list(exchange)),
    forgetRequests: () => {
      log.clear();
      return later(undefined);
    },
    misbehave: (exchange, how, strikes) => {
      faults.add(exchange, how, strikes);
      return later(undefined);
    },
    // Undoes `misbehave` and `scriptAssistant` together; logged requests and issued tokens stay as
    // they are.
    behave: () => {
      faults.clear();
      assistant.followScript([]);
      return later(undefined);
    },
    scriptAssistant: (answers) => {
      assistant.followScript(answers);
      return later(undefined);
    },
    usageBatches: () => usageEvents.batches(),
    tokensFor: (person) => identity.tokensFor(person),
    expireAccessTokens: () => identity.expireAccessTokens(),
    acceptsRefreshToken: (token) => identity.acceptsRefreshToken(token),
  };
}

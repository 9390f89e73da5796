export { startCloud } from './cloud';
export { signInAsPerson } from './control/browser-sign-in';
export { connectControl } from './control/control-route';
export type { Cloud, CloudOptions } from './cloud';
export type {
  CloudControl,
  Exchange,
  InProcessControl,
  JobBehaviour,
  LoggedRequest,
  Misbehaviour,
  OwnAnswer,
  Person,
  ScriptedAnswer,
  Strikes,
  Tokens,
} from './control/cloud-control';

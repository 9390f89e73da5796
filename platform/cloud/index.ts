export { startCloud } from './cloud';
export { signInAsPerson } from './control/browser-sign-in';
export { connectControl } from './control/control-route';
export type { Cloud, CloudOptions } from './cloud';
export type {
  CloudControl,
  Exchange,
  JobBehaviour,
  LoggedRequest,
  Misbehaviour,
  Person,
  ScriptedAnswer,
  Strikes,
  Tokens,
} from './control/cloud-control';

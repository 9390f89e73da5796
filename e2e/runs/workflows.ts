import type { RunOrder } from '../../apps/orvend-wizard/src/testing/run-handle';
import type { OpenedPdf } from './opened-pdf';

interface Workflow {
  readonly steps: RunOrder['steps'];
  readonly mode: RunOrder['mode'];
  readonly password?: string;
  /** Properties that every result must have in addition to its text. */
  readonly shows: Partial<OpenedPdf>;
}

const turn = { block: 'rotate-pdf' };
const name = { block: 'set-pdf-properties', values: { title: 'Checked' } };
const protect = { block: 'protect-pdf', values: { userPassword: 'open', ownerPassword: 'own' } };

/** One workflow for each mode. In the hybrid one, local steps and cloud steps alternate. */
export const WORKFLOWS: Readonly<Record<string, Workflow>> = {
  local: { mode: 'local', steps: [turn, protect], password: 'open', shows: { rotation: 90, isProtected: true } },
  cloud: { mode: 'cloud', steps: [turn, name], shows: { rotation: 90, title: 'Checked', isProtected: false } },
  hybrid: {
    mode: 'hybrid',
    steps: [turn, name, protect],
    password: 'open',
    shows: { rotation: 90, title: 'Checked', isProtected: true },
  },
};

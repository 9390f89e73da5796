import type { RunOrder } from '../../apps/orvend-wizard/src/testing/run-handle';
import type { OpenedPdf } from './opened-pdf';

interface Workflow {
  readonly steps: RunOrder['steps'];
  readonly mode: RunOrder['mode'];
  readonly password?: string;
  /** What every result has to show besides its text. */
  readonly shows: Partial<OpenedPdf>;
}

const turn = { block: 'rotate-pdf' };
const name = { block: 'set-pdf-properties', values: { title: 'Checked' } };
const protect = { block: 'protect-pdf', values: { userPassword: 'open', ownerPassword: 'own' } };

/** One for each mode; the hybrid one changes between this computer and the cloud with each step. */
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

import type { AuthStatus } from '@orvend/bridge-contract';
import { DEFAULT_APP_SETTINGS, getBlockById } from '@orvend/core-utils';
import type { Page } from 'playwright-core';
import type { Answers } from './stand-in';

export interface State {
  /** The page's address; without one it is the sheet of all pieces. */
  readonly at?: string;
  /** A scene of the builder's own pieces, in place of a page. */
  readonly builder?: string;
  /** What the main process answers, beyond `ORDINARY`. */
  readonly answers?: Answers;
  /** What the person does before the picture is taken. */
  readonly then?: (page: Page) => Promise<unknown>;
}

const SIGNED_OUT: AuthStatus = { state: 'signedOut', user: null, error: null, reason: null };
const SIGNED_IN: AuthStatus = {
  ...SIGNED_OUT,
  state: 'signedIn',
  user: { userId: '7', name: 'Karin Lind', email: 'karin.lind@example.com' },
};

const settings = (changes: object) => (key?: string) =>
  key === undefined ? { ...DEFAULT_APP_SETTINGS, onboardingCompleted: true, ...changes } : null;
const never = () => new Promise<never>(() => undefined);
/** Chooses a workflow file with this text. */
const importing = (fileName: string, file: string, answers: Answers = {}): State => ({
  at: '/home',
  answers: { 'dialog:open-files': [`/home/karin/Downloads/${fileName}`], 'file:read-text': file, ...answers },
  then: async (page) => {
    await press('New workflow')(page);
    await page.getByRole('menuitem', { name: 'Import workflow…' }).click();
    await page.getByRole('dialog').waitFor();
  },
});
const workflowFile = (name: string, ...blockIds: string[]) => {
  const steps = blockIds.map((id) => ({ blockMethod: getBlockById(id)?.method, blockName: getBlockById(id)?.name }));
  return JSON.stringify({ id: 'w', name, steps });
};
const hover = (name: string) => (page: Page) => page.getByRole('button', { name, exact: true }).hover();
const press = (name: string) => (page: Page) => page.getByRole('button', { name, exact: true }).click();

/** A person who finished setup and is signed in. */
export const ORDINARY: Answers = {
  'settings:get': settings({}),
  'auth:status': SIGNED_IN,
  'auth:verify-connection': { success: true, answered: true, error: null },
  'watch:is-paused': false,
  'local:status': { available: true, queueDepth: 0 },
};

const setup = { 'settings:get': settings({ onboardingCompleted: false }), 'auth:status': SIGNED_OUT };

/** One line for each picture. */
export const STATES: Readonly<Record<string, State>> = {
  kit: {},
  'kit-menu': { then: (page) => page.getByRole('button', { name: 'More actions' }).last().press('Enter') },
  'kit-choices': { then: (page) => page.getByRole('combobox', { name: 'Order' }).click() },
  'kit-confirm': { then: press('Delete…') },
  'kit-prompt': { then: press('Rename…') },
  'builder-ready': { builder: 'ready' },
  'builder-none': { builder: 'none' },
  'builder-new': { builder: 'new', then: hover('Run workflow') },
  'builder-pair': { builder: 'pair' },
  'builder-step-hovered': { builder: 'ready', then: (page) => page.getByRole('group', { name: 'Step 2' }).hover() },
  'builder-step-focused': {
    builder: 'ready',
    then: (page) => page.getByRole('group', { name: 'Step 1' }).press('ArrowDown'),
  },
  'builder-step-added': { builder: 'added' },
  'builder-problems': { builder: 'problems', then: hover('Run workflow') },
  'builder-problems-narrow': { builder: 'problems-narrow', then: press('Run workflow') },
  'builder-steps-with-problems': { builder: 'steps-with-problems', then: press('Run workflow') },
  'builder-folders-missing': { builder: 'folders-missing' },
  'builder-folders-unusable': { builder: 'folders-unusable' },
  'builder-folders-unchecked': { builder: 'folders-unchecked' },
  'builder-choice': { builder: 'choice' },
  'builder-watching': { builder: 'watching' },
  'builder-watching-held': { builder: 'watching-held' },
  'builder-automatic-blocked': { builder: 'automatic-blocked', then: (page) => page.getByRole('switch').click() },
  'builder-long-name': { builder: 'long-name' },
  'builder-renaming': { builder: 'long-name', then: (page) => page.getByRole('button', { name: 'Rename' }).click() },
  'builder-menu': { builder: 'ready', then: press('More actions') },
  'builder-assistant-at-work': { builder: 'assistant' },
  'builder-data-rows': { builder: 'data-rows' },
  'builder-starting': { builder: 'starting' },
  'builder-running': { builder: 'running' },
  'builder-running-narrow': { builder: 'running-narrow' },
  'builder-running-every-look': { builder: 'running-every-look' },
  'builder-finished': { builder: 'finished' },
  'builder-finished-well': { builder: 'finished-well' },
  home: { at: '/home' },
  'home-paused': { at: '/home', answers: { 'watch:is-paused': true } },
  'new-workflow-menu': { at: '/home', then: press('New workflow') },
  import: importing('Audit Flow.json', workflowFile('Audit Flow', 'flatten-pdf', 'pdf-to-pdfa', 'ocr-pdf')),
  'import-notes': importing(
    'Archive invoices 2031-Q3 (copy from Kraków office).json',
    workflowFile('Archive invoices', 'ocr-pdf', 'optimize-pdf', 'set-pdf-properties', 'watermark-pdf', 'protect-pdf'),
    {
      'settings:get': (key) => (key === 'savedWorkflows' ? [{ id: 'w', name: 'Archive invoices' }] : settings({})(key)),
    },
  ),
  'import-refused': importing('package-lock.json', '{}'),
  workflows: { at: '/workflows' },
  build: { at: '/build' },
  history: { at: '/history' },
  settings: { at: '/settings' },
  'settings-signed-out': { at: '/settings', answers: { 'auth:status': SIGNED_OUT } },
  'settings-signing-in': {
    at: '/settings',
    answers: { 'auth:status': SIGNED_OUT, 'auth:login': never },
    then: (page) => page.locator('orvend-account-section button').click(),
  },
  'settings-not-reached': {
    at: '/settings',
    answers: {
      'auth:verify-connection': {
        success: false,
        answered: true,
        error: 'This account is not authorized for the Ostrel API.',
      },
    },
  },
  'settings-not-saved': {
    at: '/settings',
    answers: { 'settings:set': new Error('ENOSPC: no space left on device') },
    then: (page) => page.getByRole('switch').first().click(),
  },
  'settings-exported': {
    at: '/settings',
    answers: { 'diagnostics:export': '/home/karin/Documents/Ostrel Orvend diagnostics.txt' },
    then: press('Export…'),
  },
  toasts: {
    at: '/home',
    answers: {
      'settings:get': (key) =>
        key === 'loadWarning'
          ? 'Your settings file was damaged, so Ostrel Orvend restored the last good copy of it.'
          : settings({})(key),
      'auth:logout': new Error('The sign-in service did not answer.'),
    },
    then: async (page) => {
      await page.getByRole('link', { name: 'Settings' }).click();
      await press('Sign out')(page);
    },
  },
  'setup-welcome': { at: '/onboarding', answers: setup },
  'setup-sign-in': { at: '/onboarding', answers: setup, then: press('Get Started') },
  'setup-signing-in': {
    at: '/onboarding',
    answers: { ...setup, 'auth:login': never },
    then: async (page) => {
      await press('Get Started')(page);
      await press('Sign in with Ostrel')(page);
    },
  },
  'setup-refused': {
    at: '/onboarding',
    answers: { ...setup, 'auth:login': { ...SIGNED_OUT, error: 'Sign-in was declined.', reason: 'signin-failed' } },
    then: async (page) => {
      await press('Get Started')(page);
      await press('Sign in with Ostrel')(page);
    },
  },
  'setup-signed-in': { at: '/onboarding', answers: { ...setup, 'auth:status': SIGNED_IN }, then: press('Get Started') },
  'setup-done': {
    at: '/onboarding',
    answers: { ...setup, 'auth:status': SIGNED_IN },
    then: async (page) => {
      await press('Get Started')(page);
      await press('Continue')(page);
    },
  },
};

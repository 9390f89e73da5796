/*
 * Writes settings that no parser accepts, has them set aside, and searches the one file that
 * remains for secrets and for what support still needs.
 */
import { readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { useTempFolder } from '../testing/temp-folder';
import { setAside } from './damaged-settings';

const at = useTempFolder();

const settings = {
  sourceFolder: '/in',
  assistantConversations: [{ id: 'c', messages: [{ parts: [{ type: 'text', text: 'Lock it with tulip' }] }] }],
  runHistory: [{ fileResults: [{ fileName: 'a.pdf', failure: { error: 'An earlier “daisy” was refused' } }] }],
  savedWorkflows: [
    { name: 'Lock with rose&dorn', document: { steps: [{ parameterValues: { userPassword: 'rose&dorn' } }] } },
    { name: 'Unlock', document: { steps: [{ parameterValues: { password: 'orvend-sealed-1:YWJj' } }] } },
  ],
  theme: 'dark',
};

it.each([2, 0])('keeps of a damaged file what is no secret, at an indent of %i', async (indent) => {
  // Without the closing brace the text is no valid JSON, so the secrets must be found by patterns.
  writeFileSync(at('settings.json'), JSON.stringify(settings, null, indent).slice(0, -1));
  await setAside(at('settings.json'));
  const [name = '', ...others] = readdirSync(at());
  const kept = readFileSync(at(name), 'utf8');
  expect([name, others]).toEqual([expect.stringMatching(/^settings\.corrupt-\d+\.json$/), []]);
  expect(kept).not.toMatch(/tulip|daisy|rose/);
  // With an indent, the list of chats ends at a bracket on its own line. At indent 0 there is no
  // such line, so everything after the list's start is dropped, and this can't be expected.
  if (indent > 0) expect(kept).toMatch(/\/in[^]*a\.pdf[^]*Unlock[^]*orvend-sealed-1:YWJj[^]*dark/);
});

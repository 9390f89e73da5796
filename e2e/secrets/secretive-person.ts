/*
 * Types secrets from a given list into password fields, the assistant's chat and the home page,
 * while the cloud services are told to repeat them in refusals and answers. The settings start
 * with two one-step workflows, and `prepare` supplies the letter that they read. `work` keeps a
 * fixed order: a refused run of each workflow comes first, because the question to the assistant
 * starts from such a run in History. Typed texts and staged failures draw on one shared counter,
 * and each reply is staged before the action that calls for it.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type { CloudControl } from '../../platform/cloud';
import type { Application } from '../app/application';
import { mouse } from '../app/hands';
import { afterSetup, signIn } from '../app/ready-application';
import { letter } from '../runs/documents';

/**
 * No password stands in the settings at first; it gets in through the dialog that `#fillPasswords`
 * fills.
 */
const step = (blockMethod: string, blockName: string) => ({ blockMethod, blockName, parameterValues: {} });
const LOCK = 'Lock letters';
const UNLOCK = 'Unlock letters';

/** Uses the application with secrets only, while the services quote back whatever they can. */
export class SecretivePerson {
  readonly application: Application;
  #said = 0;

  constructor(
    private readonly home: string,
    private readonly secrets: readonly string[],
    private readonly cloud: CloudControl,
    env: NodeJS.ProcessEnv = {},
  ) {
    const temporary = join(home, 'tmp');
    mkdirSync(temporary, { recursive: true });
    const savedWorkflows = [
      this.#workflow(LOCK, step('protect', 'Protect PDF')),
      this.#workflow(UNLOCK, step('unprotect', 'Unprotect PDF')),
    ];
    // Runs have to go to the cloud, since `#run` stages its refusal there.
    const settings = { savedWorkflows, executionMode: 'cloud' };
    this.application = afterSetup(home, { TMPDIR: temporary, ...env }, settings);
  }

  /**
   * Has to come before `work`, as both workflows read `Letters` and write to `Results`. It can be
   * repeated: existing folders stay, and the letter is overwritten.
   */
  async prepare(): Promise<void> {
    mkdirSync(join(this.home, 'Letters'), { recursive: true });
    mkdirSync(join(this.home, 'Results'), { recursive: true });
    writeFileSync(join(this.home, 'Letters/letter.pdf'), await letter('Dear Ana'));
  }

  /**
   * With `isFirst` false, the sign-in from an earlier opening must still hold.
   */
  async open(isFirst: boolean): Promise<Page> {
    const page = await this.application.open();
    if (isFirst) await signIn(this.application, page, mouse);
    return page;
  }

  /** Types a secret into everything that takes one. */
  async work(page: Page): Promise<void> {
    for (const name of [LOCK, UNLOCK]) {
      await this.#open(page, name);
      await this.#run(page, await this.#fillPasswords(page));
    }
    await this.#askAboutRun(page);
    await this.#chat(page);
    await this.#describeOnHome(page);
  }

  #next(): string {
    // Starts over after the last secret: with 20 of them, the 21st call returns the first again.
    return this.secrets[this.#said++ % this.secrets.length] ?? '';
  }

  #workflow(name: string, ...steps: object[]): object {
    const document = { id: name, name, description: '', steps, schemaVersion: 3, createdAt: '', updatedAt: '' };
    const folders = { sourceFolder: join(this.home, 'Letters'), destFolder: join(this.home, 'Results') };
    return { id: name, name, stepCount: steps.length, lastSavedAt: '', mode: 'manual', ...folders, document };
  }

  async #open(page: Page, name: string): Promise<void> {
    await page.getByRole('link', { name: 'Workflows', exact: true }).click();
    // By default, names match in part and regardless of case, so without `exact`, "Lock letters"
    // would also find "Unlock letters".
    await page.getByRole('button', { name, exact: true }).click();
  }

  /** Answers what was typed. */
  async #fillPasswords(page: Page): Promise<string[]> {
    await page.locator('orvend-workflow-step-card').click();
    const dialog = page.getByRole('dialog');
    const fields = dialog.locator('input[type=password]');
    // `all()` takes the fields present at that moment and doesn't wait, so the dialog must have
    // shown one before.
    await fields.first().waitFor();
    const typed: string[] = [];
    for (const field of await fields.all()) {
      typed.push(this.#next());
      await field.fill(typed.at(-1) ?? '');
    }
    await dialog.getByRole('button', { name: 'Save' }).click();
    await fields.first().waitFor({ state: 'detached' });
    return typed;
  }

  /** The service refuses the document, and quotes what it was sent in every place of its answer. */
  async #run(page: Page, passwords: readonly string[]): Promise<void> {
    const said = `Not with ${passwords.join(' or ')}`;
    const body = {
      type: said,
      title: said,
      detail: said,
      error: { type: said, title: said, detail: said, hint: said },
    };
    // Work that was cut off leaves its own quotes behind.
    await this.cloud.behave();
    await this.cloud.misbehave('documents.submit', { kind: 'answer', status: 400, body });
    await page.getByRole('button', { name: 'Run workflow', exact: true }).click();
    await page
      .getByText(/Nothing was saved|Couldn't save/)
      .first()
      .waitFor();
    // Lifted after the page has shown the failure; earlier, the submission could still miss the
    // refusal.
    await this.cloud.behave();
  }

  async #askAboutRun(page: Page): Promise<void> {
    await this.#scriptAssistant();
    await page.getByRole('link', { name: 'History', exact: true }).click();
    await page
      .getByRole('button', { name: `Open run of ${UNLOCK}` })
      .first()
      .click();
    await page.getByRole('button', { name: 'Ask Ostrel Assistant to help fix this' }).click();
    await this.#answered(page);
  }

  async #chat(page: Page): Promise<void> {
    await this.#open(page, LOCK);
    const box = page.getByRole('textbox', { name: 'Message' });
    if (!(await box.isVisible())) await page.getByRole('button', { name: 'Ostrel Assistant' }).click();
    for (const say of [(secret: string) => `Lock them with ${secret}`, (secret: string) => secret]) {
      await this.#scriptAssistant();
      await box.fill(say(this.#next()));
      await box.press('Enter');
      await this.#answered(page);
    }
    // Typed and never sent.
    await box.fill(this.#next());
  }

  async #describeOnHome(page: Page): Promise<void> {
    await this.#scriptAssistant();
    await page.getByRole('link', { name: 'Home', exact: true }).click();
    const box = page.getByRole('textbox', { name: 'Describe what should happen to your documents' });
    await box.fill(`Flatten them, and lock them with ${this.#next()}`);
    await box.press('Enter');
    await this.#answered(page);
  }

  async #scriptAssistant(): Promise<void> {
    await this.cloud.behave();
    // Quotes the whole list, even secrets not typed yet. Its first words are what `#answered`
    // waits for, in the answer as well as in the failure's title.
    const text = `You said ${this.secrets.join(' and ')}.`;
    const content = [{ type: 'text', text }];
    const lines = [
      { type: 'message-start' },
      { type: 'block-start', blockType: 'text' },
      { type: 'text-delta', delta: text },
      { type: 'message-stop', stopReason: 'end_turn', content },
    ];
    const failure = { status: 400, body: { status: 400, type: `Error of ${this.#next()}`, title: text } };
    // `#next` has already counted here. From 5, it takes the secret at index 5 and leaves 6, so
    // the failure goes ahead of the answer. From 6, it leaves 7, and the secret drawn for the
    // failure goes unused.
    await this.cloud.scriptAssistant(this.#said % 3 === 0 ? [failure, { lines }] : [{ lines }]);
  }

  async #answered(page: Page): Promise<void> {
    await page.getByText('You said').last().waitFor();
    // The words can appear while the answer is still arriving. Without this wait, the next reply
    // could be staged in the middle of it.
    await page.getByRole('button', { name: 'Stop', exact: true }).waitFor({ state: 'detached' });
  }
}

/** With signs that each form writes in another way. */
export const TWENTY_SECRETS = Array.from({ length: 20 }, (_, at) => {
  const word = ['tulip', 'Sömmer', 'my old dog', 'hunter', 'p&q=r'][at % 5] ?? '';
  // JSON escapes the quote, and addresses escape the slash, the plus and the é as well. The first
  // secret is `tulip-55433"/+é`, from 7 * 7919. Words repeat after five, but the numbers keep the
  // secrets distinct.
  return `${word}-${(at + 7) * 7919}"/+é`;
});

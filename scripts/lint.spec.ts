/*
 * Lints a one-line import for each row of the table, as if it stood in the importing file, and
 * expects the boundaries rule to object. One ESLint instance with the project's configuration
 * serves all rows, and each row is a test of its own.
 */
import { ESLint } from 'eslint';
import tseslint from 'typescript-eslint';
import { expect, it } from 'vitest';

/**
 * The override applies after the project's configuration and turns off the rules that need type
 * information, which a made-up text doesn't offer.
 */
const lint = new ESLint({ overrideConfig: tseslint.configs.disableTypeChecked });

/** One example for each import that ARCHITECTURE.md forbids: the importing file, and what it may not import. */
const forbidden = [
  ['libs/workflow/utils/index.ts', '@orvend/shared-utils', 'a rule that uses the framework'],
  ['libs/workflow/utils/index.ts', '../../core/utils/tool-catalog/tool-catalog', "past a neighbour's index.ts"],
  ['libs/core/utils/index.ts', '@orvend/workflow-utils', 'a circle of rules'],
  ['libs/settings/data-access/index.ts', '@orvend/history-data-access', 'a circle of stores'],
  ['libs/history/data-access/index.ts', '../../history/feature', 'a store that knows its page'],
  ['libs/history/feature/index.ts', '@orvend/workflow-feature', 'a page of another area'],
  ['libs/workflow/ui/index.ts', '@orvend/workflow-data-access', 'a component that knows a store'],
  ['libs/shared/ui/index.ts', '@orvend/workflow-ui', 'shared components that know an area'],
  [
    'apps/orvend-wizard/src/main.ts',
    '../../../libs/settings/feature/account/account-initials',
    "past a page's index.ts",
  ],
  ['apps/orvend-wizard/src/main.ts', '../../../host/tools/logger', 'a page that runs code of the main process'],
  ['host/app.ts', '@orvend/core-utils', 'a main process that runs code of the page'],
  ['host/app.ts', '@orvend/bridge-contract', 'running code between the two processes'],
  ['host/app.ts', '@orvend/platform-desktop-chromium', 'the desktop adapter outside of main.ts'],
  ['host/app.ts', './auth/auth-manager', "past a module's index.ts"],
  ['host/app.ts', './requests/app-requests', 'request handlers outside of the registry'],
  ['host/auth/index.ts', '../cloud', "a circle of the main process's modules"],
  ['host/tools/logger.ts', '../files/path-guard', 'a tool that knows the rooms that use it'],
  ['platform/cloud/documents/reading/letters/words.ts', '../tables/tables', 'letters that know of tables'],
  ['platform/cloud/documents/redaction/left-words.ts', '../methods/redact', "a room that knows the steps' methods"],
  ['platform/desktop/index.ts', '../../host/tools/logger', 'a platform that knows the application'],
  ['platform/paxlin/src/index.ts', '@orvend/platform-tools', 'the PDF library, a package of its own'],
  ['platform/cloud/main.ts', '../../host/tools/logger', 'services that share code with the application'],
] as const;

// The title takes all three columns, the reason last; the function needs just the first two.
it.each(forbidden)('%s may not import %s: %s', async (filePath, source) => {
  // The path decides which configuration and which boundaries apply, while the text replaces
  // whatever the file holds. The imported name is exported again so that it counts as used.
  const [result] = await lint.lintText(`import { name } from '${source}';\nexport default name;\n`, { filePath });
  // Other rules may complain as well. Without a result the value is undefined, and the expectation
  // fails too.
  expect(result?.messages.map(({ ruleId }) => ruleId)).toContain('boundaries/dependencies');
});

import eslint from '@eslint/js';
import angular from 'angular-eslint';
import boundaries from 'eslint-plugin-boundaries';
import tseslint from 'typescript-eslint';

/** The areas of the page. Each may import only areas to its left, so that no circle can arise. */
const areas = ['core', 'bridge', 'settings', 'history', 'workflow', 'assistant', 'onboarding'];
/** Stores and services of `core` need those of the bridge and of the settings. */
const servicesInOrder = ['bridge', 'settings', 'core', 'history', 'workflow', 'assistant'];
/** The rooms of the main process, in the same way; one that isn't listed can't import another. */
const hostRooms = [
  ...['tools', 'secrets', 'auth', 'settings-store', 'analytics', 'folder-looks', 'files', 'cloud', 'window'],
  ...['folder-watcher', 'pdf-looks', 'local-engine', 'runs', 'requests'],
];
/** Those of single files, each of which neighbours may use. */
const openHostRooms = ['tools', 'secrets', 'files', 'window', 'runs', 'pdf-looks'];
/** The rooms of the document steps on this machine; the second row lies in `reading`. */
const documentRooms = [
  ...['pictures', 'recognition', 'forms', 'personal-data', 'reading'],
  ...['letters', 'pages', 'search', 'texts', 'tables', 'tree'],
  ...['enclosure', 'conversion', 'redaction', 'archive', 'invoices', 'placed', 'excel', 'word', 'slides'],
  ...['methods', 'processes', 'service'],
];

/** @param {string} type */
const inEachArea = (type) => ({ type, pattern: `libs/(${areas.join('|')})/${type}`, capture: ['name'] });

/** The parts of the project and their folders. The folders of `libs/` build on each other from `utils` upwards. */
const rooms = [
  { type: 'host-room', pattern: 'host/*', capture: ['name'] },
  { type: 'host', pattern: 'host' },
  { type: 'app', pattern: 'apps/orvend-wizard' },
  { type: 'shared-ui', pattern: 'libs/shared/ui' },
  { type: 'shared-utils', pattern: 'libs/shared/utils' },
  { type: 'contract', pattern: 'libs/bridge/contract' },
  ...['feature', 'ui', 'data-access', 'utils'].map(inEachArea),
  { type: 'desktop-adapter', pattern: 'platform/desktop/chromium' },
  { type: 'desktop', pattern: 'platform/desktop' },
  { type: 'paxlin', pattern: 'platform/paxlin' },
  { type: 'document-room', pattern: 'platform/cloud/documents/reading/*', capture: ['name'] },
  { type: 'document-room', pattern: 'platform/cloud/documents/*', capture: ['name'] },
  { type: 'documents', pattern: 'platform/cloud/documents' },
  { type: 'cloud', pattern: 'platform/cloud' },
  { type: 'tools', pattern: 'platform/tools' },
];

/** @param {string | string[]} from @param {string[]} to */
const allow = (from, to) => ({
  from: { element: { type: from } },
  allow: to.map((type) => ({ to: { element: { type } } })),
});
/** @param {string} type @param {string[]} order */
const allowEarlier = (type, order) =>
  order.map((name, place) => ({
    from: { element: { type, captured: { name } } },
    allow: order.slice(0, place).map((earlier) => ({ to: { element: { type, captured: { name: earlier } } } })),
  }));

// Which part may import which; imports within the same part are always allowed.
const imports = [
  {
    // The contract has only types. It is all that the page and the main process share.
    from: { element: { type: ['host', 'host-room', 'data-access', 'utils', 'shared-utils'] } },
    allow: [{ to: { element: { type: 'contract' } }, dependency: { kind: 'type' } }],
  },
  allow('host', ['host-room', 'desktop', 'tools']),
  allow('host-room', ['desktop', 'tools']),
  ...allowEarlier('host-room', hostRooms),
  {
    from: { element: { type: 'host', fileInternalPath: 'main.ts' } },
    allow: [{ to: { element: { type: 'desktop-adapter' } } }],
  },
  allow('app', ['feature', 'ui', 'data-access', 'utils', 'shared-ui', 'shared-utils']),
  allow('feature', ['ui', 'data-access', 'utils', 'shared-ui', 'shared-utils']),
  allow('ui', ['utils', 'shared-ui', 'shared-utils']),
  allow('data-access', ['utils', 'shared-utils']),
  ...allowEarlier('data-access', servicesInOrder),
  allow('shared-ui', ['utils', 'shared-utils']),
  allow('shared-utils', ['utils']),
  ...allowEarlier('utils', areas),
  allow('desktop-adapter', ['desktop', 'tools']),
  allow('cloud', ['document-room', 'paxlin', 'tools']),
  allow(['documents', 'document-room'], ['cloud', 'paxlin', 'tools']),
  allow('document-room', ['documents']),
  ...allowEarlier('document-room', documentRooms),
  {
    // Besides index.ts, `markdown.ts` may be imported: it is separate, since few need its large libraries.
    disallow: [
      {
        to: {
          element: {
            type: ['contract', 'feature', 'ui', 'data-access', 'utils', 'shared-ui', 'shared-utils'],
            fileInternalPath: ['!(index|markdown).ts', '*/**'],
          },
        },
      },
      {
        to: {
          element: {
            type: 'host-room',
            captured: { name: hostRooms.filter((name) => !openHostRooms.includes(name)) },
            fileInternalPath: ['!(index).ts', '*/**'],
          },
        },
      },
    ],
    message: "Import what the neighbour's index.ts lists; what it doesn't list is its own affair.",
  },
];

const zodAsWhole = {
  selector: 'ImportDeclaration[source.value="zod"] > ImportSpecifier[imported.name="z"]',
  message: 'Write "import * as z from \'zod\'": only so does the bundler leave out what nobody uses of it.',
};

export default tseslint.config(
  { ignores: ['eslint.config.mjs', 'dist/', '**/dist/', '.angular/', '.local/', 'node_modules/', 'coverage/'] },
  eslint.configs.recommended,
  {
    files: ['**/*.ts'],
    extends: [tseslint.configs.strictTypeChecked],
    processor: angular.processInlineTemplates,
    languageOptions: {
      parserOptions: {
        project: ['./tsconfig.node.json', './tsconfig.spec.json'],
        tsconfigRootDir: import.meta.dirname,
      },
    },
    rules: {
      '@typescript-eslint/consistent-type-imports': ['error', { fixStyle: 'separate-type-imports' }],
      '@typescript-eslint/consistent-type-assertions': ['error', { assertionStyle: 'as' }],
      '@typescript-eslint/restrict-template-expressions': ['error', { allowNumber: true }],
      '@typescript-eslint/no-extraneous-class': ['error', { allowWithDecorator: true }],
      '@typescript-eslint/no-confusing-void-expression': ['error', { ignoreArrowShorthand: true }],
      '@typescript-eslint/unbound-method': 'off',
      'no-restricted-syntax': ['error', zodAsWhole],
    },
  },
  {
    files: ['**/*.spec.ts', 'e2e/**/*.ts'],
    rules: {
      '@typescript-eslint/no-non-null-assertion': 'off',
      '@typescript-eslint/no-unsafe-assignment': 'off',
      '@typescript-eslint/no-unsafe-member-access': 'off',
      '@typescript-eslint/no-unsafe-argument': 'off',
      '@typescript-eslint/no-unsafe-call': 'off',
      '@typescript-eslint/no-unsafe-return': 'off',
      '@typescript-eslint/require-await': 'off',
      '@typescript-eslint/no-empty-function': 'off',
    },
  },
  {
    files: ['apps/**/*.ts', 'libs/**/*.ts'],
    extends: [angular.configs.tsRecommended],
  },
  {
    files: ['**/*.html'],
    extends: [angular.configs.templateRecommended, angular.configs.templateAccessibility],
  },
  {
    files: ['**/*.mjs'],
    languageOptions: {
      globals: { process: 'readonly', console: 'readonly', URL: 'readonly' },
    },
  },
  {
    files: ['host/**/*.ts', 'platform/**/*.ts'],
    rules: {
      'no-restricted-syntax': [
        'error',
        zodAsWhole,
        {
          selector: ':matches(PropertyDefinition, MethodDefinition[kind!="constructor"])[accessibility="private"]',
          message: 'Members are kept private by a "#"; only the constructor\'s parameters say "private".',
        },
      ],
    },
  },
  {
    files: ['host/**/*.ts', 'apps/**/*.ts', 'libs/**/*.ts', 'platform/**/*.ts'],
    plugins: { boundaries },
    settings: {
      'boundaries/elements': rooms,
      'boundaries/ignore': ['**/*.spec.ts', '**/testing/**'],
      'import/resolver': { typescript: { project: './tsconfig.base.json' } },
    },
    rules: {
      'boundaries/dependencies': ['error', { default: 'disallow', policies: imports }],
    },
  },
  {
    // These files contain only rules and records, which get all data from their callers.
    files: ['libs/*/utils/**/*.ts'],
    ignores: ['libs/shared/**', '**/*.spec.ts', '**/testing/**'],
    rules: {
      'no-restricted-imports': ['error', { patterns: ['@angular/*', '@ngrx/*', 'node:*'] }],
    },
  },
);

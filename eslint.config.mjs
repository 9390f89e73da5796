import eslint from '@eslint/js';
import angular from 'angular-eslint';
import boundaries from 'eslint-plugin-boundaries';
import tseslint from 'typescript-eslint';

const areas = '(core|bridge|workflow|history|settings|onboarding|assistant)';

/** Who may import whom; the folders of `libs/` build on each other from `utils` upwards. */
const rooms = [
  { type: 'host', pattern: 'host', mode: 'folder' },
  { type: 'app', pattern: 'apps/orvend-wizard', mode: 'folder' },
  { type: 'shared-ui', pattern: 'libs/shared/ui', mode: 'folder' },
  { type: 'shared-utils', pattern: 'libs/shared/utils', mode: 'folder' },
  { type: 'feature', pattern: `libs/${areas}/feature`, mode: 'folder' },
  { type: 'ui', pattern: `libs/${areas}/ui`, mode: 'folder' },
  { type: 'data-access', pattern: `libs/${areas}/data-access`, mode: 'folder' },
  { type: 'utils', pattern: `libs/${areas}/utils`, mode: 'folder' },
  { type: 'desktop-adapter', pattern: 'platform/desktop/chromium', mode: 'folder' },
  { type: 'desktop', pattern: 'platform/desktop', mode: 'folder' },
  { type: 'paxlin', pattern: 'platform/paxlin', mode: 'folder' },
  { type: 'cloud', pattern: 'platform/cloud', mode: 'folder' },
];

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
      globals: {
        process: 'readonly',
        console: 'readonly',
        URL: 'readonly',
        Buffer: 'readonly',
        setTimeout: 'readonly',
        clearTimeout: 'readonly',
        setInterval: 'readonly',
        clearInterval: 'readonly',
        fetch: 'readonly',
        performance: 'readonly',
      },
    },
  },
  {
    files: ['host/**/*.ts', 'apps/**/*.ts', 'libs/**/*.ts', 'platform/**/*.ts'],
    plugins: { boundaries },
    settings: {
      'boundaries/elements': rooms,
      'boundaries/ignore': ['**/*.spec.ts'],
      'import/resolver': { typescript: { project: './tsconfig.base.json' } },
    },
    rules: {
      'boundaries/element-types': [
        'error',
        {
          default: 'disallow',
          rules: [
            { from: 'host', allow: ['host', 'desktop'] },
            { from: 'app', allow: ['app', 'feature', 'ui', 'data-access', 'utils', 'shared-ui', 'shared-utils'] },
            { from: 'feature', allow: ['feature', 'ui', 'data-access', 'utils', 'shared-ui', 'shared-utils'] },
            { from: 'ui', allow: ['ui', 'utils', 'shared-ui', 'shared-utils'] },
            { from: 'data-access', allow: ['data-access', 'utils', 'shared-utils'] },
            { from: 'shared-ui', allow: ['shared-ui', 'utils', 'shared-utils'] },
            { from: 'shared-utils', allow: ['shared-utils', 'utils'] },
            { from: 'utils', allow: ['utils'] },
            { from: 'desktop-adapter', allow: ['desktop-adapter', 'desktop'] },
            { from: 'desktop', allow: ['desktop'] },
            { from: 'paxlin', allow: ['paxlin'] },
            { from: 'cloud', allow: ['cloud', 'paxlin'] },
          ],
        },
      ],
    },
  },
  {
    files: ['host/main.ts'],
    rules: {
      'boundaries/element-types': [
        'error',
        { default: 'disallow', rules: [{ from: 'host', allow: ['host', 'desktop', 'desktop-adapter'] }] },
      ],
    },
  },
);

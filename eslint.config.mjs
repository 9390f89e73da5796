/*
 * Builds one flat lint configuration from entries that each name the files they cover. Where
 * several entries match a file, their rules are combined in order and a later setting of a rule
 * replaces an earlier one. TypeScript therefore first gets the strict type-aware rules, and the
 * entry for tests then switches some of them off.
 */
import eslint from '@eslint/js';
import angular from 'angular-eslint';
import tseslint from 'typescript-eslint';

/**
 * Matches "const [a, b] = [1, 2]". The header of a for loop may still do this, and so may an array
 * that begins with a spread, such as "const [first] = [...names]".
 */
const oneByOne = {
  selector:
    ':not(ForStatement) > VariableDeclaration > [id.type="ArrayPattern"][init.elements.0.type!="SpreadElement"][init.type="ArrayExpression"]',
  message: 'Give each constant a line of its own, where its name can be searched for.',
};
/**
 * Looks at the imported name, so "import { z as schema }" is caught too, while other named imports
 * from zod pass.
 */
const zodAsWhole = {
  selector: 'ImportDeclaration[source.value="zod"] > ImportSpecifier[imported.name="z"]',
  message: 'Write "import * as z from \'zod\'": only so does the bundler leave out what nobody uses of it.',
};

/**
 * The options of a rule are replaced, not merged: the entry for host and platform has to repeat
 * zodAsWhole and oneByOne beside its own selector, or both would stop applying there. A new
 * selector for all TypeScript belongs in both lists.
 */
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
      'no-restricted-syntax': ['error', zodAsWhole, oneByOne],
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
        oneByOne,
        {
          selector: ':matches(PropertyDefinition, MethodDefinition[kind!="constructor"])[accessibility="private"]',
          message: 'Members are kept private by a "#"; only the constructor\'s parameters say "private".',
        },
      ],
    },
  },
);

import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import { defineConfig, globalIgnores } from 'eslint/config'
import ts from 'typescript-eslint'

export default defineConfig(
  globalIgnores(['**/dist/', 'data/', 'node_modules/']),
  ts.configs.strict,
  vue.configs['flat/recommended'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: ts.parser } },
  },
  {
    rules: {
      eqeqeq: 'error',
      'no-console': ['error', { allow: ['warn', 'error', 'info'] }],
      'no-restricted-syntax': [
        'error',
        {
          selector: 'CallExpression[callee.name="eval"]',
          message: 'Text that is data is parsed, never run.',
        },
        {
          selector: 'NewExpression[callee.name="Function"]',
          message: 'Stored scripts go through the script compiler.',
        },
      ],
      'no-undef': 'off',
      '@typescript-eslint/no-dynamic-delete': 'off',
      'vue/component-definition-name-casing': 'off',
      'vue/multi-word-component-names': 'off',
      // Hosts are handed down as props, and their state is there to be changed.
      'vue/no-mutating-props': ['error', { shallowOnly: true }],
    },
  },
  {
    // Imports run downwards only: pages -> components -> lib -> kit -> common.
    files: ['common/**'],
    rules: {
      'no-restricted-imports': ['error', { patterns: ['**/web/**', '**/server/**', 'vue', 'node:*'] }],
    },
  },
  {
    files: ['server/**'],
    rules: { 'no-restricted-imports': ['error', { patterns: ['**/web/**', 'vue'] }] },
  },
  {
    files: ['web/lib/**'],
    rules: {
      'no-restricted-imports': [
        'error',
        { patterns: ['**/pages/**', '**/components/**', '**/main/**', 'element-plus*'] },
      ],
    },
  },
  {
    files: ['web/kit/**'],
    rules: {
      'no-restricted-imports': [
        'error',
        { patterns: [{ regex: '^(\\.\\./)+(pages|components|main|lib)/' }] },
      ],
    },
  },
  {
    files: ['web/components/**'],
    rules: {
      'no-restricted-imports': [
        'error',
        { patterns: [{ regex: '^(\\.\\./)+(pages|main)/' }, { group: ['element-plus*'] }] },
      ],
    },
  },
  {
    files: ['web/pages/**', 'web/main/**'],
    rules: { 'no-restricted-imports': ['error', { patterns: ['element-plus*'] }] },
  },
  {
    files: ['scripts/**'],
    languageOptions: { globals: { process: 'readonly', console: 'readonly' } },
    rules: { 'no-console': 'off' },
  },
  prettier,
)

import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import { defineConfig, globalIgnores } from 'eslint/config'
import ts from 'typescript-eslint'
import { importFloors } from './scripts/import-floors.mjs'
import { typedParser } from './scripts/typed-sources.mjs'

const parser = typedParser(ts.parser, ['common', 'web', 'shell', 'server', 'scripts', 'e2e'])

/** The wings of web/components, lowest first. A wing imports from its own floor and those below. */
const wings = [
  ['shared', 'TaskPlansCron'],
  ['dialogs'],
  ['host'],
  ['widgets'],
  ['zolvatable', 'chart', 'screencontrol', 'comment', 'wps', 'office'],
  ['listfilter', 'login'],
  ['formitem'],
  ['formshow', 'portaldesign/show', 'screenshow', 'frame'],
  ['designer'],
  ['controls', 'controlset', 'portaldesign', 'screendesign', 'flow', 'mail'],
]

const downwards = importFloors({
  floors: [
    ['common'],
    ['web/kit', 'web/assets'],
    ['web/lib'],
    ...wings.map((floor) => floor.map((wing) => `web/components/${wing}`)),
    ['web/pages'],
    ['web/main', 'web/iconfont', 'web/pdf'],
  ],
  // What controls bring for designers, so that nobody who only uses forms loads it.
  movedUp: {
    files:
      /^web\/components\/formitem\/(controls\/[^/]+\/)?(design(\/[\w-]+)*|\w*Preview)(\.test)?(\.ts|\.vue)?$/,
    to: 'web/components/designer',
  },
  lazyViews: 'web/components/dialogs/views.ts',
  // The build reads its paths.
  relativeOnly: /^web\/main\/pages\.ts$/,
})

/** The phone app is a program of its own: it shares `common` and nothing of the web client. */
const downwardsInShell = importFloors({
  floors: ['common', 'shell/device', 'shell/lib', 'shell/kit', 'shell/pages', 'shell/main'].map((floor) => [
    floor,
  ]),
})

/** The folders of the server, lowest first, as in server/README.md. What puts it together stands in `server` itself. */
const downwardsInServer = importFloors({
  floors: [
    ['common', 'package.json'],
    ['server/core', 'server/screen-pictures'],
    ['server/company'],
    ['server/design-reading', 'server/outside'],
    ['server/rights'],
    ['server/form-words', 'server/accounts'],
    ['server/rules'],
    ['server/records'],
    ['server/flows'],
    ['server/files', 'server/record-data', 'server/flow-maps'],
    ['server/lists', 'server/documents', 'server/mail', 'server/frame'],
    ['server/forms', 'server/imports', 'server/etl', 'server/phone'],
    ['server/designing'],
    ['server/setup'],
    ['server'],
    ['server/demo'],
  ],
  apart: true,
  // Only these see the demo company.
  movedUp: { files: /^server\/main(\.ts)?$|\/testing(\.ts)?$|\.test\.ts$/, to: 'server/demo' },
  // It runs unbundled.
  relativeOnly: /^server\//,
})

const forbid = (...patterns) => ({ 'no-restricted-imports': ['error', { patterns }] })

/** Whatever else makes elements of a text. Fixed texts are harmless. */
const unheldMarkup = {
  message: 'Markup is cleaned and kept in its place by `kit/markup-text.ts`; texts go into `textContent`.',
  selector: [
    `AssignmentExpression[left.property.name=/^(innerHTML|outerHTML|srcdoc)$/]:not([right.type="Literal"], [right.expressions.length=0])`,
    'CallExpression[callee.property.name=/^(insertAdjacentHTML|createContextualFragment|setHTMLUnsafe)$/]',
    'CallExpression[callee.object.name="document"][callee.property.name=/^write(ln)?$/]',
    'ObjectExpression > Property[key.name=/^(innerHTML|dangerouslyUseHTMLString)$/]',
  ].join(', '),
}

const chineseText =
  ':matches(Literal[value=/[一-龥]/], TemplateElement[value.raw=/[一-龥]/]):not(CallExpression *, BinaryExpression > *, VForExpression *)'

/** What stays Chinese in every language. Components translate their own attributes, those of the kit don't. */
const untranslated = {
  message: 'People who have chosen another language read this, too: write getLang(…).',
  selector: [
    'VElement:not([name=/^(script|style)$/]) > VText[value=/[一-龥]/]',
    'VElement[rawName=/^([a-z]|Kit|PanelField|RevealButton|ClearButton)/] > VStartTag > VAttribute > VLiteral[value=/[一-龥]/]',
    `VElement > VExpressionContainer ${chineseText}`,
    `VElement[rawName=/^[a-z]/] > VStartTag VExpressionContainer ${chineseText}`,
  ].join(', '),
}

export default defineConfig(
  globalIgnores(['**/dist/', 'dist.*/', 'data/', 'data-*/', 'node_modules/']),
  ts.configs.strict,
  vue.configs['flat/recommended'],
  { files: ['**/*.ts'], languageOptions: { parser, parserOptions: { project: true } } },
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser, project: true } } },
  {
    files: ['**/*.{ts,vue}'],
    // Who wants to wait for nothing says `void promise`.
    rules: { '@typescript-eslint/no-floating-promises': 'error' },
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
        {
          selector:
            ':matches(CallExpression, NewExpression):matches([callee.name=/^(refuse|Refused|getLang|alertBox|confirm|confirmRisk)$/], [callee.object.name=/^(toast|notice)$/]) > TemplateLiteral[expressions.length>0]',
          message: 'Nobody can translate a finished sentence: write say`…`.',
        },
        {
          selector:
            'Program[templateBody]:has(CallExpression[callee.name="provideHost"][arguments.0.type!="Literal"]):not(:has(ImportDeclaration[source.value=/HostDialogs.vue$/]))',
          message: 'Whatever opens a dialog of this host shows nothing: draw its HostDialogs.',
        },
        unheldMarkup,
      ],
      'vue/no-restricted-v-bind': ['error', { argument: '/^inner-?html$/i', message: unheldMarkup.message }],
      'no-undef': 'off',
      '@typescript-eslint/no-dynamic-delete': 'off',
      'vue/component-definition-name-casing': 'off',
      'vue/multi-word-component-names': 'off',
      // Hosts are handed down as props, and their state is there to be changed.
      'vue/no-mutating-props': ['error', { shallowOnly: true }],
      // The types hold defaults, and this rule takes "unknown" for an object.
      'vue/require-valid-default-prop': 'off',
    },
  },
  {
    files: ['common/**', 'web/**'],
    plugins: { house: { rules: { downwards } } },
    rules: { 'house/downwards': 'error' },
  },
  {
    files: ['shell/**'],
    ignores: ['shell/*.ts'],
    plugins: { house: { rules: { downwards: downwardsInShell } } },
    rules: { 'house/downwards': 'error' },
  },
  {
    files: ['server/**'],
    plugins: { house: { rules: { downwards: downwardsInServer } } },
    rules: { 'house/downwards': 'error' },
  },
  // The server runs unbundled, with what it shares: both go by relative paths.
  { files: ['common/**'], rules: forbid('vue', 'node:*', '@common/*') },
  { files: ['server/**'], rules: forbid('vue', '**/web/**', '**/shell/**', '@/*', '@common/*') },
  { files: ['web/**/*.vue'], rules: { 'vue/no-restricted-syntax': ['error', untranslated] } },
  {
    files: ['web/**'],
    ignores: ['web/kit/**', 'web/env.d.ts'],
    rules: forbid('element-plus*', 'vue-draggable-plus'),
  },
  {
    files: ['web/components/**'],
    ignores: ['web/components/{host,zolvatable,frame,login}/**', 'web/components/**/events.ts'],
    rules: forbid(
      { group: ['element-plus*', 'vue-draggable-plus'] },
      {
        group: ['@/lib/scripts/events'],
        importNames: ['compileEvents', 'compileEvent'],
        message: 'Scripts of controls go through `scriptsOn` of their host.',
      },
    ),
  },
  {
    files: ['web/components/**/events.ts'],
    rules: forbid({
      regex: '^(?!@common/|.*/events$)',
      allowTypeImports: true,
      message: 'Property panels import a table of events without its widget.',
    }),
  },
  {
    files: ['scripts/**'],
    languageOptions: { globals: { process: 'readonly', console: 'readonly' } },
    rules: { 'no-console': 'off' },
  },
  prettier,
)

/*
 * Runs the project's own ESLint configuration over short pieces of code and compares whether an
 * import rule objects with what the row expects. The code is handed over as text together with the
 * path of a file that it pretends to lie in; that path and the import's target decide the outcome.
 * So the table shows by example which folder may import from which, and a change of the floors
 * should be tried against it.
 */
import { ESLint } from 'eslint'
import ts from 'typescript-eslint'
import { expect, test } from 'vitest'

// Imports are held without types, which take a while.
const linter = new ESLint({ overrideConfig: ts.configs.disableTypeChecked })
/**
 * Complaints of other rules, such as one about an unused import, don't count against a row.
 */
const borders = ['house/downwards', 'no-restricted-imports']

// In the first row `@/kit/escape` stands for `web/kit/escape`, which `common` may not import. The
// rows also vary the form, with relative paths, re-exports, `import()` and imported types, since a
// border must hold for them too.
test.each<[file: string, code: string, isAllowed: boolean]>([
  ['common/a.ts', "import '@/kit/escape'", false],
  ['server/a.ts', "import '@/lib/store'", false],
  ['server/lists/a.ts', "import '../rights/forms'; import '../../common/design'", true],
  ['server/rights/a.ts', "import '../forms'", false],
  ['server/mail/a.ts', "import '../documents/places'", false],
  ['server/forms/a.ts', "import '../demo'", false],
  ['server/app.ts', "import './demo'", false],
  ['server/main.ts', "import './demo'", true],
  ['server/lists/a.test.ts', "import '../testing'", true],
  ['web/kit/a.ts', "import '@/lib/store'", false],
  ['web/lib/a.ts', "import '@shell/lib/storage'", false],
  ['shell/lib/a.ts', "import '@/lib/store'", false],
  ['shell/lib/a.ts', "import '@shell/kit/pages'", false],
  ['shell/pages/home/a.ts', "import '@shell/kit/pages'; import '@common/encoding'", true],
  ['web/lib/a.ts', "import '../components/host'", false],
  ['web/lib/a.ts', "import '../../server/app'", false],
  ['web/lib/a.ts', "import 'element-plus/es'", false],
  ['web/pages/a/a.ts', "import '@/main/routes'", false],
  ['shared/a/a.ts', "import '@/components/dialogs/views'", false],
  ['dialogs/a.ts', "export type { Host } from '@/components/host'", false],
  ['host/a.ts', "export * from '@/components/widgets/zolvamap'", false],
  ['widgets/a/a.ts', "void import('@/components/zolvatable')", false],
  ['widgets/a/a.ts', "export type A = import('@/components/wps').A", false],
  ['zolvatable/a.ts', "import '@/components/listfilter'", false],
  ['zolvatable/a.ts', "import '@/components/comment'", true],
  ['listfilter/a.ts', "import '@/components/formitem'", false],
  ['login/a.ts', "import '@/components/frame'", false],
  ['formitem/a.ts', "import '@/components/formshow'", false],
  ['formshow/a.ts', "import '@/components/designer/core'", false],
  ['frame/a.ts', "import '@/pages/index/Index.vue'", false],
  ['frame/a.ts', "import '../login/resume'", false],
  ['unlisted/a.ts', "import '@/lib/store'", false],
  ['dialogs/views.ts', "void import('@/components/designer/formula')", true],
  ['dialogs/views.ts', "import '@/components/formshow'", false],
  [
    'formitem/controls/rate/design.ts',
    "import '@/components/designer/core'; import './RatePreview.vue'",
    true,
  ],
  ['formitem/design.ts', "import './controls/rate/design'", true],
  ['formitem/controls/rate/index.ts', "import './design'", false],
  ['formitem/controls/rate/index.ts', "import './RatePreview.vue'", false],
  ['formshow/a.ts', "import '@/components/formitem/design'", false],
  ['widgets/a/events.ts', "import './Widget.vue'", false],
])('%s: %s', async (file, code, isAllowed) => {
  // Rows for components leave out the beginning: `frame/a.ts` becomes `web/components/frame/a.ts`,
  // while `web/lib/a.ts` stays as it is.
  const filePath = /^(common|server|shell|web)\//.test(file) ? file : `web/components/${file}`
  const [result] = await linter.lintText(code, { filePath })
  // Code that can't be parsed brings one fatal message and none from the rules, so a row that
  // expects `true` would pass without having tested anything.
  expect(result?.fatalErrorCount).toBe(0)
  expect(result?.messages.every(({ ruleId }) => !borders.includes(ruleId ?? ''))).toBe(isAllowed)
})

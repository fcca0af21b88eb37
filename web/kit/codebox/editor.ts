// The code editor with the languages of designers. Large: take it with `import()` only. All its features come at
// once, because the language services bring them anyhow, and those that come late break the next editor.
import 'monaco-editor/features/register.all'
import 'monaco-editor/languages/definitions/csharp/register'
import 'monaco-editor/languages/definitions/css/register'
import 'monaco-editor/languages/definitions/html/register'
import 'monaco-editor/languages/definitions/javascript/register'
import 'monaco-editor/languages/definitions/sql/register'
import 'monaco-editor/languages/definitions/typescript/register'
import 'monaco-editor/languages/features/css/register'
import 'monaco-editor/languages/features/html/register'
import 'monaco-editor/languages/features/json/register'
import { javascriptDefaults } from 'monaco-editor/languages/features/typescript/register'
import BaseWorker from 'monaco-editor/editor/editor.worker?worker'
import CssWorker from 'monaco-editor/languages/features/css/css.worker?worker'
import HtmlWorker from 'monaco-editor/languages/features/html/html.worker?worker'
import JsonWorker from 'monaco-editor/languages/features/json/json.worker?worker'
import ScriptWorker from 'monaco-editor/languages/features/typescript/ts.worker?worker'

import { editor } from 'monaco-editor/editor/editor.api'

export { languages } from 'monaco-editor/editor/editor.api'
export { editor }

const workers: Record<string, new () => Worker> = {
  css: CssWorker,
  html: HtmlWorker,
  json: JsonWorker,
  javascript: ScriptWorker,
  typescript: ScriptWorker,
}

window.MonacoEnvironment = {
  getWorker: (_id: string, label: string) => new (workers[label] ?? BaseWorker)(),
}

// User scripts are bodies of functions: "return" and "await" may stand at their outermost level.
javascriptDefaults.setDiagnosticsOptions({
  noSemanticValidation: true,
  diagnosticCodesToIgnore: [1108, 1308, 1375, 1378],
})

// The colouring takes names in Chinese for faults. True ones are underlined anyhow.
for (const [base, foreground] of [
  ['vs', '000000'],
  ['vs-dark', 'd4d4d4'],
] as const) {
  editor.defineTheme(base, { base, inherit: true, rules: [{ token: 'invalid', foreground }], colors: {} })
}

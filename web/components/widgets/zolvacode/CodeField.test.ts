// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, reactive, useTemplateRef } from 'vue'
import { loadCodeEditor } from '@/kit/codebox/code-editor'
import { provideHost } from '@/components/host'
import { fakeHost } from '@/components/host/testing'
import CodeField from './CodeField.vue'
import { completionSource, words } from './completion'

// Vitest lifts this call above the imports, so the field gets the mocked loader too. fakeEditor
// must run before an editor is created, as it says what the loader resolves to.
vi.mock('@/kit/codebox/code-editor')

/** The code editor as far as the field uses it. */
function fakeEditor() {
  let text = ''
  const changed: (() => void)[] = []
  const options: Record<string, unknown> = {}
  const view = {
    getValue: () => text,
    setValue: vi.fn((newer: string) => view.type(newer)),
    // Typing and setValue both end here and tell the listeners, so the field also hears of the
    // texts that it sets itself.
    type(newer: string) {
      text = newer
      changed.forEach((tell) => tell())
    },
    onDidChangeModelContent: (tell: () => void) => changed.push(tell),
    // The changes go into the same object that create filled, so a test can read the current
    // options from it at any time.
    updateOptions: (newer: object) => Object.assign(options, newer),
    dispose: vi.fn(),
  }
  const create = vi.fn((_area: unknown, given: { value: string }) => {
    Object.assign(options, given)
    text = given.value
    return view
  })
  vi.mocked(loadCodeEditor).mockResolvedValue({ editor: { create }, languages: {} } as never)
  return { view, create, options }
}

/**
 * Mounts the field in a host that begins in the state "browse". The returned field is filled only
 * after a microtask, so callers wait for nextTick before they use it.
 */
function draw(record: Record<string, unknown>) {
  const host = fakeHost([], {
    voucherinfo: { voucherno: 'v', bodys: [], autocode: false },
    vostate: 'browse',
  })
  Object.assign(host.data, record)
  const field = { current: null as InstanceType<typeof CodeField> | null }
  const app = createApp({
    setup() {
      provideHost(host)
      const code = useTemplateRef<InstanceType<typeof CodeField>>('code')
      return () => {
        // The ref is not set until the rendered field has been mounted, which is after this
        // function returns.
        queueMicrotask(() => (field.current = code.value))
        return h(CodeField, {
          ref: 'code',
          config: reactive({ field: 'script' }),
          modelValue: host.data.script as string,
          'onUpdate:modelValue': (newer: string | null) => (host.data.script = newer),
        })
      }
    },
  })
  app.mount(document.body.appendChild(document.createElement('div')))
  return { host, field }
}

test('a text goes both ways, and what was typed does not come back', async () => {
  const { view, create, options } = fakeEditor()
  const { host, field } = draw({ script: 'a' })
  await nextTick()
  // Two calls at once must share one editor, though loading is asynchronous.
  await Promise.all([field.current?.createEditor(), field.current?.createEditor()])
  expect(create).toHaveBeenCalledOnce()
  expect(options).toMatchObject({ value: 'a', readOnly: true })

  host.vostate = 'edit'
  await nextTick()
  expect(options.readOnly).toBe(false)
  view.type('ab')
  await nextTick()
  expect(host.data.script).toBe('ab')
  // Writing the same text back would put the cursor elsewhere while somebody types.
  expect(view.setValue).not.toHaveBeenCalled()
  // A script of the form corrects what was typed, at once.
  host.data.script = 'A'
  await nextTick()
  expect(view.getValue()).toBe('A')
})

test('words are offered, but none behind "$"', () => {
  const source = completionSource(words.sql ?? [], 1)
  const offered = (line: string) => {
    const model = {
      getLineContent: () => line,
      getWordUntilPosition: () => ({ startColumn: 1, endColumn: 3 }),
    }
    // Columns count from 1 and the cursor stands behind the last sign: for "$" it is column 2.
    const position = { lineNumber: 1, column: line.length + 1 }
    const found = source.provideCompletionItems(model as never, position as never, {} as never, {} as never)
    return (found as { suggestions: { label: string }[] }).suggestions.map(({ label }) => label)
  }
  // All 21 words come back, not just those that begin with "se", for the source itself doesn't
  // filter.
  expect(offered('se')).toHaveLength(21)
  expect(offered('$')).toEqual([])
})

// @vitest-environment happy-dom
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { createApp, h, nextTick, reactive, ref, type App } from 'vue'
import type { CronState } from '@common/cron/state'
import { store } from '@/lib/store'
import { keepTable } from '@/lib/translation'
import CronEditor from './CronEditor.vue'

/**
 * Mounts the schedule editor in a page, clicks its controls by their labels and compares the texts
 * that the host is told, in order. `edit` does the mounting and collects the texts; the app is
 * held here so that it is unmounted after each test.
 */
let app: App | undefined
afterEach(() => app?.unmount())

function edit(given: { expression?: string; data?: unknown; disable?: number }) {
  const told: string[] = []
  const props = reactive({ ...given })
  const editor = ref<InstanceType<typeof CronEditor>>()
  const page = document.body.appendChild(document.createElement('div'))
  const listeners = {
    onCronChange: (text: string) => void told.push(text),
    onClose: () => void told.push('close'),
  }
  // The props are spread inside the render function, so a test that sets `props.data` has the
  // editor drawn with it.
  app = createApp(() => h(CronEditor, { ref: editor, ...props, ...listeners }))
  app.mount(page)
  /** Clicks what belongs to a text, on a tab. */
  async function click(tab: string, text: string): Promise<void> {
    if (editor.value) editor.value.data1.tabsInx = tab
    await nextTick()
    const label = [...page.querySelectorAll('label')].find(({ textContent }) => textContent?.trim() === text)
    // The input is inside its label or named by its `for`. A text without a label clicks nothing
    // and raises no error; the test notices only that no text was told.
    const input = label?.querySelector('input') ?? page.querySelector<HTMLElement>(`[id="${label?.htmlFor}"]`)
    input?.click()
    await nextTick()
  }
  return { told, props, page, click, editor: editor as { value: InstanceType<typeof CronEditor> } }
}

test('a schedule is read before it is told, and every change of its text is told once', async () => {
  const { told, click, editor } = edit({ expression: '0 0 12 ? * MON *' })
  expect(told.splice(0)).toEqual(['0 0 12 ? * MON *'])
  await click('sec', '15')
  await click('sec', '0')
  await click('sec', '15')
  // Seconds go from 0 to 0,15 and then 15. Taking out the last one gives *, not an empty field.
  expect(told.splice(0)).toEqual(['0,15 0 12 ? * MON *', '15 0 12 ? * MON *', '* 0 12 ? * MON *'])
  // A "?" that was read is no day of the month.
  await click('day', '具体天数(可多选,不选则为每一天)')
  await click('wek', '最近的工作日（周一至周五）至本月')
  await click('miu', '周期从')
  // Choosing a day rule turns the weekday MON into ?, as only one of the two fields can decide.
  expect(told.splice(0)).toEqual(['* 0 12 * * ? *', '* 0 12 1W * ? *', '* 0-1 12 1W * ? *'])
  editor.value.change()
  expect(told).toEqual(['* 0-1 12 1W * ? *', 'close'])
})

test('a text that is no schedule stays with the host until the user chooses something', async () => {
  const { told, page, props, click, editor } = edit({ expression: '0 0 12 * * ?', data: 1 })
  expect(page.textContent).toContain('表达式格式不正确')
  props.data = 2
  await nextTick()
  editor.value.change()
  expect(told.splice(0)).toEqual(['close'])
  await click('sec', '每一秒钟')
  // The first choice starts from a fresh schedule: the 12 of the unreadable text is not taken
  // over.
  expect(told).toEqual(['* * * * * ? *'])
  expect(page.textContent).not.toContain('表达式格式不正确')
})

test('other data begins a new schedule, and a stored one can be put back', async () => {
  const { told, props, editor } = edit({ expression: '0 1/5 * * * ? *', data: 1 })
  const stored = JSON.stringify(editor.value.data1)
  told.length = 0
  props.data = 2
  await nextTick()
  await nextTick()
  // The old text comes once more before the fresh one, so a host hears two texts for one change of
  // data.
  expect(told.splice(0)).toEqual(['0 1/5 * * * ? *', '* * * * * ? *'])
  editor.value.setData(JSON.parse(stored) as CronState)
  await nextTick()
  expect([told.splice(0), editor.value.getValue()]).toEqual([['0 1/5 * * * ? *'], '0 1/5 * * * ? *'])
  // The host has none stored yet.
  editor.value.setData(null)
  await nextTick()
  expect(told).toEqual(['* * * * * ? *'])
})

test('a value that is no longer offered can be taken out', async () => {
  const { told, click } = edit({ expression: '0 0 12 * * ? 2020,2019' })
  await click('yea', '2020')
  await click('yea', '2019')
  await click('yea', '2020')
  // The slice leaves out the text told on opening. 2020,2019 shrinks to 2019, then to *, and 2020
  // can still be chosen again.
  expect(told.slice(1)).toEqual(['0 0 12 * * ? 2019', '0 0 12 * * ? *', '0 0 12 * * ? 2020'])
})

test('each language puts the inputs of a sentence where they belong', async () => {
  const langinfo = [{ cdes: '在这个月的第{0}个{1}', clang1: 'On {1} number {0}' }]
  store.set('zolva_lang', 'clang1')
  keepTable({ langset: [{ clangdef1: 'English' }], langinfo })
  onTestFinished(() => store.set('zolva_lang', ''))
  const { page, editor } = edit({ expression: '0 0 12 ? * 3#2 *' })
  editor.value.data1.tabsInx = 'wek'
  await nextTick()
  const inputs = page.querySelectorAll<HTMLInputElement>('.row.chosen .sentence :is(select, input)')
  // In 3#2 the weekday is 3 and the number is 2. The Chinese sentence has the number first, the
  // English one the weekday, so the inputs change places and take their labels from the English
  // words.
  expect(Array.from(inputs, (input) => [input.getAttribute('aria-label'), input.value])).toEqual([
    ['On', '3'],
    ['number', '2'],
  ])
})

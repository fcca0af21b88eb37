// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { createApp, h, nextTick, reactive } from 'vue'
import type { ControlDescriptor } from '@common/design'
import FormControl from './FormControl.vue'
import { formHostKey, type FormHost } from './form-host'

function draw(...items: ControlDescriptor[]) {
  const host: FormHost = reactive({ data: {}, filterdata: {} })
  const form = document.createElement('div')
  const config = { type: 'layout', cols: [{ span: 24, items }] }
  createApp(() => h(FormControl, { config }))
    .provide(formHostKey, host)
    .mount(form)
  return { host, form }
}

function type(input: HTMLInputElement | undefined, text: string): void {
  if (input) input.value = text
  input?.dispatchEvent(new Event('input'))
}

test('fields of one name share a value, and filters keep theirs apart', async () => {
  const field = { type: 'text', field: 'ccode' }
  const { host, form } = draw(field, field, { ...field, isfilter: 1 })
  const inputs = [...form.querySelectorAll('input')]
  type(inputs[0], 'A1')
  type(inputs[2], 'B2')
  await nextTick()
  expect(host).toEqual({ data: { ccode: 'A1' }, filterdata: { ccode: 'B2' } })
  expect(inputs.map(({ value }) => value)).toEqual(['A1', 'A1', 'B2'])
})

test('only fixed options are offered, and unknown types leave the rest in place', () => {
  const options = [{ label: 'A 重点', value: 'A' }]
  const group = (settings: object) => ({ type: 'radiogroup', field: 'g', options: { options, ...settings } })
  const { host, form } = draw({ type: 'select' }, group({ bremote: 1 }), group({ browdata: true }), group({}))
  expect(form.querySelectorAll('.form-field')).toHaveLength(3)
  expect(form.querySelectorAll('[role=radio]')).toHaveLength(1)
  form.querySelector<HTMLElement>('[role=radio]')?.click()
  expect(host.data).toEqual({ g: 'A' })
})

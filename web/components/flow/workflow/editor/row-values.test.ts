// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h, nextTick, reactive, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import type { ConditionRow } from '@common/flow/conditions'
import FieldValue from './FieldValue.vue'
import { provideFields } from './model-fields'
import PersonConditionEditor from './PersonConditionEditor.vue'

// Takes the place of the real choice field: a click on its button emits 'chosen' whatever the
// field is, and the button's title lets a test find it.
vi.mock('@/components/listfilter/ChoiceField.vue', () => ({
  default: {
    props: ['name'],
    emits: ['update:modelValue'],
    render(this: { name: string; $emit: (event: string, value: string) => void }) {
      return h('button', { title: this.name, onClick: () => this.$emit('update:modelValue', 'chosen') })
    },
  },
}))

function draw(component: unknown, props: () => object): HTMLElement {
  const page = document.createElement('div')
  const setup = () => {
    provideFields({
      list: [],
      reload: () => undefined,
      flow: { width: 1, height: 1, origin: [0, 0], nodeList: [], linkList: [] },
      valuesOf: () => Promise.resolve([]),
    })
    // `props()` is called inside the render function, so a test that replaces `row.value` hands
    // the mounted component a new row without mounting it again.
    return () => h(component as never, props())
  }
  createApp({ setup }).mount(page)
  return page
}

/** As a publication stores a value that was written by its name. */
const published = (field: string): ConditionRow => ({
  field,
  compare: "='*'",
  value: '0301',
  valuename: '采购部',
})

// Another value or another field makes the stored name '采购部' wrong, and a new field empties the
// value too. `toEqual` passes over undefined keys, so `valuename` may be deleted or just set to
// undefined.
test.each([
  ['单据字段', { field: 'cdepcode', value: 'chosen' }],
  ['字段选择', { field: 'chosen', value: '' }],
])('a value loses its name with a change of "%s"', (title, changed) => {
  const rows = reactive([published('cdepcode')])
  const page = draw(PersonConditionEditor, () => ({ entry: { form: 'guide', rows }, panel: {} }))
  page.querySelector<HTMLElement>(`[title="${title}"]`)?.click()
  expect(rows).toEqual([{ compare: "='*'", ...changed }])
})

// The field goes from 'cdept' to 'cperson' because the component gets another row, not because
// somebody chose a field, so value and name must survive.
test('a line that moves up in place of another one keeps its value', async () => {
  const row = shallowRef(published('cdept'))
  draw(FieldValue, () => ({ row: row.value }))
  row.value = published('cperson')
  await nextTick()
  expect(row.value).toEqual(published('cperson'))
})

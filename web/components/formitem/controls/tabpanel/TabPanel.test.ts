// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import type { ControlDescriptor } from '@common/design'
import FormItem from '../../FormItem.vue'
import { formHost } from '@/components/host/testing'
import { show } from '../../item/testing'

vi.mock('@/lib/messages')
vi.useFakeTimers()

const filter = { type: 'text', key: 'f', field: 'f', isfilter: true }
const tabs = ['a', 'b', 'c'].map((name) => ({ name, label: name, items: name === 'b' ? [filter] : [] }))

test('a tab that nobody has seen is drawn when it is opened', async () => {
  const host = formHost()
  const page = show(host, FormItem, { config: { type: 'tabpanel', key: 't', value: 'a', cols: tabs } })
  expect(page.querySelector('input')).toBeNull()

  host.filterdata.f = '北京'
  page.querySelectorAll<HTMLElement>('[role=tab]')[1]?.click()
  await nextTick()
  expect(page.querySelector('input')?.value).toBe('北京')
})

test('tabs that stay closed are drawn in time, for scripts that reach their controls', async () => {
  const page = show(formHost(), FormItem, { config: { type: 'tabpanel', key: 't', value: 'a', cols: tabs } })
  await vi.runAllTimersAsync()
  expect(page.querySelector('input')).not.toBeNull()
})

test('a tab is built anew at its first showing, but not the one that was open from the beginning', async () => {
  const cols = ['hidden', 'a', 'b'].map((name) => ({
    name,
    label: name,
    visible: name !== 'hidden',
    items: [],
  }))
  const clickevent = 'this.form.data.picked = tab.name + tab.index'
  const config = reactive<ControlDescriptor>({
    type: 'tabpanel',
    key: 't',
    tabclickautosize: 1,
    cols,
    clickevent,
  })
  const host = formHost()
  const page = show(host, FormItem, { config })
  const [first, second] = page.querySelectorAll<HTMLElement>('[role=tab]')
  second?.click()
  const flag = config.cols?.[2]?.flag
  first?.click()
  second?.click()
  expect(flag).toBeTruthy()
  expect(config.cols?.map((tab) => tab.flag)).toEqual([undefined, undefined, flag])
  expect(host.data.picked).toBe('b1')
})

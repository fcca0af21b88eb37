// @vitest-environment happy-dom
import { createApp, h, nextTick, ref, type Component } from 'vue'
import { expect, test, vi } from 'vitest'
import DatePanel from './DatePanel.vue'

test.each(['date', 'datetime'])(
  'the day that is pressed counts, though a typed %s comes first',
  async (kind) => {
    const page = document.createElement('div')
    document.body.append(page)
    const value = ref(new Date(2026, 11, 1, 8))
    const onPick = vi.fn()
    createApp(() => h(DatePanel as Component, { value: value.value, kind, onPick })).mount(page)
    await nextTick()
    const days = () => [...page.querySelectorAll<HTMLElement>('td.available')]
    const place = days().findIndex((day) => day.textContent?.trim() === '15')
    days()[place]?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
    value.value = new Date(2026, 2, 5, 10, 30)
    await nextTick()
    await nextTick()
    const pressed = days()[place]
    pressed?.dispatchEvent(new MouseEvent('mouseup', { bubbles: true }))
    pressed?.click()
    const [picked] = onPick.mock.lastCall as [Date]
    expect([picked.getMonth(), picked.getDate()]).toEqual([11, 15])
    if (kind === 'datetime') expect([picked.getHours(), picked.getMinutes()]).toEqual([10, 30])
  },
)

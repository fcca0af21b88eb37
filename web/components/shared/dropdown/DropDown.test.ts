// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import DropDown from './DropDown.vue'

test.each([
  ['closes when the keyboard leaves it', false],
  ['stays open when the entry that had the keyboard is gone', true],
])('a menu %s', async (_, isGone) => {
  // Each case mounts into a fresh paragraph, so `querySelector` finds no button of the case
  // before.
  document.body.innerHTML = '<p></p>'
  const app = createApp(() => h(DropDown, { name: 'menu' }, () => h('a', 'entry')))
  app.mount('p')
  const opener = document.querySelector('button')
  opener?.click()
  await nextTick()
  const entry = document.querySelector('a')
  // The event must bubble to be heard outside the entry. The entry goes only after the dispatch,
  // so the menu can tell both cases apart only by looking again later.
  entry?.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  if (isGone) entry?.remove()
  await nextTick()
  await nextTick()
  expect(opener?.getAttribute('aria-expanded')).toBe(String(isGone))
  app.unmount()
})

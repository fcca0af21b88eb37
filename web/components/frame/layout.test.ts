/*
 * Checks which header parts and which side menu a theme gets, with and without a configured
 * record, on a wide screen only. The parts are joined into one text, so their order counts too.
 */
import { expect, test } from 'vitest'
import { frameLayout } from './layout'

test.each([
  ['an unknown theme shows the module title alone', 'green', undefined, 'moduleTitle', false],
  ['an empty theme is laid out as "blue"', '', undefined, 'moduleChoice home refresh search', false],
  ['"dark" has a side menu', 'dark', undefined, 'toggle moduleChoice home refresh search', true],
  ['in a configured frame "dark" has a menu bar', 'dark', {}, 'menuBar', false],
  [
    'a record hides parts by old flags too',
    'blue1',
    { hidehomepage: 1, hidesearch: 'true' },
    'toggle refresh',
    true,
  ],
])('%s', (_, theme, config, middle, sideMenu) => {
  const layout = frameLayout(theme, config, false)
  expect(layout.middle.join(' ')).toBe(middle)
  expect(layout.sideMenu).toBe(sideMenu)
})

test('a configured frame shows themes and companies only when its record allows them', () => {
  // An empty record still counts as configured: themes and companies need a flag that is on, while
  // messages stay until a flag hides them.
  expect(frameLayout('blue', {}, false).right).toEqual(['chat', 'messages', 'user'])
  expect(frameLayout('blue', { themesel: true, corpsel: 1, hidemsg: true }, false).right).toEqual([
    'chat',
    'theme',
    'user',
    'company',
  ])
})

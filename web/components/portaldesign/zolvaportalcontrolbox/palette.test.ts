// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { commonlist, controllist, layoutlist } from './palette'

/** Widgets are stored as they were offered: a changed default changes what new pages do. */
test('the tool box offers these widgets, in this order and with these defaults', async () => {
  const lines = [...layoutlist, ...commonlist, ...controllist].map((entry) => JSON.stringify(entry))
  await expect(lines.join('\n') + '\n').toMatchFileSnapshot('./palette.snapshot.txt')
})

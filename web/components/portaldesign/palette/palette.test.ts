// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { dataControls, layoutControls, standardControls } from '.'

/** Widgets are stored as they were offered: a changed default changes what new pages do. */
test('the palette offers these widgets, in this order and with these defaults', async () => {
  const lines = [...layoutControls, ...standardControls, ...dataControls].map((entry) =>
    JSON.stringify(entry),
  )
  await expect(lines.join('\n') + '\n').toMatchFileSnapshot('./palette.snapshot.txt')
})

// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { layoutRows } from '@/components/designer/palette/offered'
import { dataControls, standardControls } from '.'

/** The order of keys tells nobody anything. */
const sorted = (_: string, value: unknown) =>
  value && typeof value === 'object' && !Array.isArray(value)
    ? Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)))
    : value

/** Widgets are stored as they were offered: a changed default changes what new screens do. */
test('the palette offers these widgets, in this order and with these defaults', async () => {
  const lines = [...layoutRows, ...dataControls, ...standardControls].map((entry) =>
    JSON.stringify(entry, sorted),
  )
  await expect(lines.join('\n') + '\n').toMatchFileSnapshot('./palette.snapshot.txt')
})

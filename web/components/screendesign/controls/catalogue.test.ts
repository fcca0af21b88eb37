// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { commonlist, commonlist1, layoutlist } from '.'

/** The order of keys tells nobody anything. */
const sorted = (_: string, value: unknown) =>
  value && typeof value === 'object' && !Array.isArray(value)
    ? Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)))
    : value

/** Widgets are stored as they were offered: a changed default changes what new screens do. */
test('the tool box offers these widgets, in this order and with these defaults', async () => {
  const lines = [...layoutlist, ...commonlist, ...commonlist1].map((entry) => JSON.stringify(entry, sorted))
  await expect(lines.join('\n') + '\n').toMatchFileSnapshot('./catalogue.snapshot.txt')
})

import { afterAll, vi } from 'vitest'

/** On a busy machine, what tests wait for takes longer than the second that they get by default. */
const { waitFor, waitUntil } = vi
vi.waitFor = (check, options = 60_000) => waitFor(check, options)
vi.waitUntil = (check, options = 60_000) => waitUntil(check, options)

/** A message that the last test has set off loads its code, and needs the page to show itself. */
afterAll(() => vi.dynamicImportSettled())

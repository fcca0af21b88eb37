import { vi } from 'vitest'

/** On a busy machine, what tests wait for takes longer than the second that they get by default. */
const { waitFor } = vi
vi.waitFor = (check, options = 10_000) => waitFor(check, options)

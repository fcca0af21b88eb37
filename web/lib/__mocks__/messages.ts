import { vi } from 'vitest'

const inEachTone = () => ({
  done: vi.fn(),
  note: vi.fn(),
  hint: vi.fn(),
  warning: vi.fn(),
  failure: vi.fn(),
})

/** What a test gets by `vi.mock('@/lib/messages')`: nothing is shown, nobody answers, and masks can be closed. */
export const toast = inEachTone()
export const notice = inEachTone()
export const alertBox = vi.fn()
export const confirm = vi.fn()
export const confirmRisk = vi.fn()
export const loading = vi.fn(() => ({ tell: vi.fn(), close: vi.fn() }))
export const forgetFaults = vi.fn()
export const pop = vi.fn()
export const preViewImg = vi.fn()

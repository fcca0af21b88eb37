import { expect, vi } from 'vitest'
import { Sentence } from '@common/sentence'

// Tests know what is told as people read it.
expect.addEqualityTesters([
  (one: unknown, other: unknown) => {
    const pair = [one, other]
    const isRead =
      pair.some((words) => words instanceof Sentence) && pair.some((words) => typeof words === 'string')
    return isRead ? String(one) === String(other) : undefined
  },
])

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
export const takeBack = vi.fn()
export const pop = vi.fn()
export const preViewImg = vi.fn()

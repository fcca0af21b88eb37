import { vi } from 'vitest'
import { toast } from './messages'

/** The toasts of a test that mocks `messages`, in their order: the tone, the text and a duration if one was given. */
export const toasts = (): unknown[][] =>
  Object.entries(toast)
    .flatMap(([tone, show]) => {
      const { calls, invocationCallOrder } = vi.mocked(show).mock
      return calls.map((call, at) => ({ order: invocationCallOrder[at] ?? 0, shown: [tone, ...call] }))
    })
    .sort((one, other) => one.order - other.order)
    .map(({ shown }) => shown)

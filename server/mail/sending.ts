import type { UnderWay } from '../core/once-at-a-time'

/** Mails that are on their way out at this moment, by their keys. */
export const sending: UnderWay = new Map()

export const isSending = (key: string): boolean => sending.has(key)

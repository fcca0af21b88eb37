import type { ControlDescriptor } from '@common/design'

/** How the board of a design scrolls. */
export const scrollingOf = ({ rownum, waittime, carousel }: ControlDescriptor) => ({
  seen: Math.max(Math.trunc(Number(rownum)) || 5, 1),
  pause: Number(waittime) || 2000,
  byPage: carousel === 'page',
})

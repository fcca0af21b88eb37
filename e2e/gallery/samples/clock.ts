/*
 * Shows a clock with date and time, and a timer whose `stopevent` returns 1, in the same look.
 */
import type { Sample } from '../sample'

const look = { width: '100%', align: 'center', datesize: '24px', timesize: '60px', timecolor: 'blue' }

export const samples: Sample[] = [
  { config: { type: 'clock', key: 'k1', showdate: true, showtime: true, ...look } },
  { config: { type: 'timer', key: 'k2', name: 'timer_1', showtime: true, stopevent: 'return 1', ...look } },
]

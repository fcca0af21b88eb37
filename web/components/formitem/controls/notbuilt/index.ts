import { defineControl } from '../../control'
import { lazily } from '../lazily'

const component = lazily(() => import('./NotBuiltItem.vue'))

/** Types that designs may hold and that are still to come. Each goes from here when it has its own folder. */
export const notBuilt = [
  'calendar',
  'cardmenu',
  'clock',
  'gantt',
  'imgmenu',
  'license',
  'menu',
  'orgrelation',
  'portalpart',
  'timeline',
  'timer',
  'video',
  'zolvaboxmenu',
].map((type) => defineControl({ type, component }))

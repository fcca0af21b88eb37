import { defineControl } from '../../control'
import { lazily } from '../lazily'

const component = lazily(() => import('./NotBuiltItem.vue'))

/** Types that designs may hold and that are still to come. Each goes from here when it has its own folder. */
export const notBuilt = [
  'amap',
  'calendar',
  'cardmenu',
  'carousel',
  'clock',
  'doccompare',
  'gantt',
  'imgmenu',
  'license',
  'login',
  'menu',
  'office',
  'orgrelation',
  'pdfview',
  'portalpart',
  'quickfilter',
  'searchbutton',
  'timeline',
  'timer',
  'video',
  'wpsdoc',
  'zolvaboxmenu',
].map((type) => defineControl({ type, component }))

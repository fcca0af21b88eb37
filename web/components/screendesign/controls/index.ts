/*
 * Picks the controls that screens offer, by type name and through one function bound to 'screen',
 * and passes the layout rows on as they are.
 */
import { layoutRows, offeredIn } from '@/components/designer/controlbox/offered'

const offered = offeredIn('screen')

export const layoutlist = layoutRows

/** What shows data: widgets, charts and frames. */
export const commonlist = offered(`
  layout card decoration capsule water percent digital scrolltable carousel scrollranking ring percentguage circle label
  image border clock timer marquee map chart-pie chart-gauge chart-scatter chart-sunburst chart-funnel chart-radar
  chart-bar video iframe
`)

/**
 * The form controls form a list of their own. The catalogue test compares order and defaults of
 * all three lists with a snapshot.
 */
export const commonlist1 = offered(`
  button date time datetime text refer textarea number radiogroup checkbox checkboxgroup rate cascader select switch
  slider qrcode usertmp
`)

/*
 * Builds the set of renderers for portal parts from that of pages. The first argument to `with`
 * lists controls to add or replace, and the second changes the item prototype that pages share, so
 * both sets keep one basis. The `portalpart` entry names a type without anything to draw it.
 */
import type { CSSProperties } from 'vue'
import { cardmenu, divider, orgrelation, time, timeline } from '@/components/formitem/controls'
import { partCard } from '@/components/formitem/controls/card/part'
import { partDate } from '@/components/formitem/controls/date/part'
import { partImage } from '@/components/formitem/controls/image/part'
import { live } from '@/components/formitem/controls/live'
import { partRefer } from '@/components/formitem/controls/refer/part'
import { partRouter } from '@/components/formitem/controls/router/part'
import { partStep } from '@/components/formitem/controls/step/part'
import { partView } from '@/components/formitem/controls/view/part'
import { padded } from '@/components/formitem/variant'
import { pageRenderers } from './page-renderers'

const { itemPrototype } = pageRenderers

/** What portal parts can draw: the controls of pages, some of which do other things in a part. Parts hold no parts. */
export const partRenderers = pageRenderers.with(
  [
    divider,
    live(padded(cardmenu)),
    live(orgrelation),
    live(timeline),
    partCard,
    partDate,
    partImage,
    partRefer,
    partRouter,
    partStep,
    partView,
    time,
    { type: 'portalpart' },
  ],
  {
    // Passing `this` as the receiver lets an inherited getter compute from the current item, not
    // from the prototype. A height of exactly '0px' becomes 'auto' in a copy, so the inherited
    // style object stays unchanged.
    get spanStyle() {
      const style = Reflect.get(itemPrototype, 'spanStyle', this) as CSSProperties
      return style.height === '0px' ? { ...style, height: 'auto' } : style
    },
  },
)

import { iframe, layout } from '@/components/formitem/controls'
import { border } from '@/components/formitem/controls/border'
import { screenCard } from '@/components/formitem/controls/card/screen'
import { screenCarousel } from '@/components/formitem/controls/carousel/screen'
import { screenImage } from '@/components/formitem/controls/image/screen'
import { screenLabel } from '@/components/formitem/controls/label/screen'
import { screenMarquee } from '@/components/formitem/controls/marquee/screen'
import * as screenWidgets from '@/components/formitem/controls/screen-widgets'
import { screenTable, screenTableView } from '@/components/formitem/controls/tableview/screen'
import { pageRenderers } from '@/components/portaldesign/show/page-renderers'
import { screenInputMembers, screenInputs } from './inputs'
import { screenItemMembers, screenItems } from './screen-items'

/** What big screens can draw: the controls of portal pages, some of which do other things here. */
export const screenRenderers = pageRenderers
  .with(screenInputs, screenInputMembers)
  .with(
    [
      ...Object.values(screenWidgets),
      border,
      iframe,
      layout,
      screenCard,
      screenCarousel,
      screenImage,
      screenLabel,
      screenMarquee,
      screenTable,
      screenTableView,
    ],
    screenItemMembers,
    screenItems,
  )

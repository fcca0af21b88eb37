import * as controls from '@/components/formitem/controls'
import { portalCard } from '@/components/formitem/controls/card/portal'
import { portalCheck, portalChecks, portalRadios } from '@/components/formitem/controls/choice/portal'
import { portalContainer } from '@/components/formitem/controls/container/portal'
import { portalDate } from '@/components/formitem/controls/date/portal'
import { portalBoxMenu, portalBoxMenu1 } from '@/components/formitem/controls/zolvaboxmenu/portal'
import { portalImage } from '@/components/formitem/controls/image/portal'
import { portalLabel } from '@/components/formitem/controls/label/portal'
import { portalLayout } from '@/components/formitem/controls/layout/portal'
import { portalNumber } from '@/components/formitem/controls/number/portal'
import { portalRefer } from '@/components/formitem/controls/refer/portal'
import { portalSelect } from '@/components/formitem/controls/select/portal'
import { portalStep } from '@/components/formitem/controls/step/portal'
import { portalTabs } from '@/components/formitem/controls/tabpanel/portal'
import { portalTime } from '@/components/formitem/controls/time/portal'
import * as widgets from '@/components/formitem/controls/widgets'
import { createRenderers } from '@/components/formitem/renderers'
import { padded } from '@/components/formitem/variant'
import { pageItemMembers, pageItems } from './page-items'

/** What portal pages have as forms do. */
const shared = [
  controls.btngroup,
  controls.button,
  controls.calendar,
  padded(controls.cardmenu),
  controls.carousel,
  controls.clock,
  controls.collapse,
  controls.datetime,
  controls.gantt,
  controls.menu,
  controls.orgrelation,
  controls.portalpart,
  padded(controls.qrcode),
  controls.rate,
  controls.richtext,
  controls.router,
  controls.slider,
  controls.switchControl,
  controls.tag,
  controls.text,
  controls.textarea,
  controls.timeline,
  controls.timer,
  controls.upload,
  controls.usercomp,
  padded(controls.usertmp),
  controls.video,
]

/** What portal pages can draw. A type that nobody knows leaves its place empty. */
export const pageRenderers = createRenderers({
  types: [
    ...shared,
    portalBoxMenu,
    portalBoxMenu1,
    portalCard,
    portalCheck,
    portalChecks,
    portalContainer,
    portalDate,
    portalImage,
    portalLabel,
    portalLayout,
    portalNumber,
    portalRadios,
    portalRefer,
    portalSelect,
    portalStep,
    portalTabs,
    portalTime,
    ...Object.values(widgets),
    { ...widgets.portalTable, box: () => ({ height: '100%' }) },
  ],
  unknown: { type: '' },
  items: pageItems,
  members: pageItemMembers,
})

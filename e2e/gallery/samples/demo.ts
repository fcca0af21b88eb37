/*
 * Takes the controls out of the demo form and shows those whose type has an entry in `variants`,
 * first as the form has them, then once per variant. The form's data set scripts run as the module
 * loads, and all samples share their results.
 */
import { walkControls, type ControlDescriptor } from '@common/design'
import { compileScript } from '@/lib/scripts/compile'
import form from '../../../server/demo/forms/gallery.json'
import type { Sample } from '../sample'

/** The widgets that forms have, and what else they can look like. */
const variants: Partial<Record<string, ControlDescriptor[]>> = {
  ...{ cardmenu: [], carousel: [], imgmenu: [], license: [], video: [], zolvaboxmenu: [] },
  calendar: ['timeGridWeek', 'resourceTimeline', 'resourceTimelineYear'].map((defview) => ({ defview })),
  gantt: [{ options: { rowheight: 20, displayoperation: true, displayhour: true } }],
  menu: [{ options: { mode: 'horizontal' } }, { options: { collapse: true } }],
  orgrelation: ['force', 'center'].map((layoutname) => ({ layoutname, lineshape: 1, funpoint: 'border' })),
  timeline: [{ options: { cardview: true } }],
}

const host = { loginInfo: { curDate: new Date().toISOString().slice(0, 10) } }
/**
 * A data set whose script compiles to nothing gets undefined, through `?.`, instead of stopping
 * the load.
 */
const remotedata = Object.fromEntries(
  form.datasets.map(({ code, script = '' }) => [
    code,
    compileScript({ owner: form.title, name: code, body: script, host })?.(),
  ]),
)

/** As the demo company's form with all controls has them, with its data. */
export const samples: Sample[] = [...walkControls(form.design.list as ControlDescriptor[])].flatMap(
  (control) => {
    const others = variants[control.type ?? '']
    // No entry gives no sample, an empty list gives one. Options merge one level deep, and `place`
    // keeps the keys of one control's variants apart.
    return (others ? [{}, ...others] : []).map(({ options, ...more }: ControlDescriptor, place) => ({
      config: {
        ...control,
        ...more,
        key: `${control.key} ${place}`,
        options: { ...control.options, ...options },
      },
      remotedata,
      width: 640,
    }))
  },
)

import { computed, toRaw, type CSSProperties } from 'vue'
import { isBlank } from '@common/blank'
import { twoLineWidth } from '@common/two-lines'
import { childLists, isOff, type ControlDescriptor } from '@common/design'
import { withUnit } from '@/kit/design-values'
import { textWidth } from '@/kit/text-width'
import { knownOf } from '@/lib/identity'
import { getLang } from '@/lib/translation'
import type { Host } from '@/components/host'
import { isOn, optionsOf, type FormItem } from './item'

/** What a label keeps free beside its words, and the room of its star and of the sign that tells more; in pixels. */
const beside = 13
const starWidth = 10
const memoWidth = 18

/** Longer titles go on in a second line; in units of the font size. */
const longestLine = 10

/** Where a row has room for whole titles, and where it hasn't. */
interface Widths {
  whole: number
  narrow: number
}

/** Where the words would ask for less. */
const leastWidth = 90

/** Of the labels of a form: they all stand at one width, so that its inputs do. */
const widthsIn = knownOf((host: Host) =>
  computed<Widths>((before) => {
    const widths = measure(host.controls.list)
    // Else one changed title would draw all fields anew.
    return before?.whole === widths.whole && before.narrow === widths.narrow ? before : widths
  }),
)

/** Without what a formula may hide: the page would jump each time that it comes and goes. */
function* lasting(controls: readonly ControlDescriptor[]): Generator<ControlDescriptor> {
  for (const control of controls) {
    if (isOff(control.visible) || !isBlank(control.visibleformula)) continue
    yield control
    for (const children of childLists(control)) yield* lasting(children)
  }
}

function measure(controls: readonly ControlDescriptor[]): Widths {
  const fontSize = Number.parseFloat(getComputedStyle(document.body).fontSize) || 14
  const widths = { whole: leastWidth, narrow: leastWidth }
  for (const control of lasting(controls)) {
    const { field, title, labelwidth, labelPosition, memo } = control
    if (!field || !title || labelwidth || labelPosition === 'top') continue
    const text = getLang(title).replace(/<[^>]*>/g, '')
    // Options change with every field that is set up, and each change would measure the whole form again.
    const { required } = optionsOf(toRaw(control))
    const signs = beside + (isOn(required) ? starWidth : 0) + (memo ? memoWidth : 0)
    const roomFor = (width: number) => Math.ceil(width * fontSize) + signs
    const line = textWidth(text)
    if (line <= longestLine) widths.whole = Math.max(widths.whole, roomFor(line))
    const half = Math.min(twoLineWidth(text, textWidth), longestLine)
    widths.narrow = Math.max(widths.narrow, roomFor(half))
  }
  return { ...widths, whole: Math.max(widths.whole, widths.narrow) }
}

/** The width of the label column as style properties; absent where the page's own holds. */
export function labelWidths(item: FormItem): CSSProperties {
  const { labelPosition, labelwidth, title } = item.config
  const all = (width: string) => ({ '--label-width': width, '--label-narrow': width })
  if (labelPosition === 'top') return all('auto')
  if (!title) return all('0px')
  const designed = withUnit(labelwidth) || withUnit(item.form.controls.form.labelWidth)
  if (designed) return all(designed)
  const { whole, narrow } = widthsIn(item.form).value
  return { '--label-width': `${whole}px`, '--label-narrow': `${narrow}px` }
}

import { isOn, type ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { shows } from '@/components/host/bodies'
import { textOf } from '@/lib/format/text'
import type { DataSource } from './data-source'
import type { DesignScript } from './design-scripts'

/** The events of a grid whose scripts learn of a change, or may look for it. */
const gridEvents = [
  ...['valuechanged', 'batcheditevent', 'batcheditevent1', 'tbbtnclick', 'custombtnclick'],
  ...['beforeaddrow', 'afteraddrow', 'beforedelrow', 'afterdelrow'],
]

/** What lists do that leaves their rows alone. */
const harmless =
  /\b(?:followRecords|doExportList|this\.rowdblclick)\([^)]*\)|\btbrefs(?:\.\w+|\[[^\]]*\])\.setFieldVisible\(/g

/**
 * The controls that let people change what no record holds: it stands there until the page is opened again, unless a script
 * stores it.
 */
export function withUnkeptChanges(
  controls: readonly ControlDescriptor[],
  dataSources: readonly DataSource[],
  scripts: readonly DesignScript[],
): ControlDescriptor[] {
  const lists = dataSources.filter(({ type }) => type === 'datalist' || type === 'userdef')
  const words = new Set(scripts.flatMap(({ body }) => body.replace(harmless, '').match(/[\p{L}\p{N}_$]+/gu)))

  return controls.filter((control) => {
    const { type, name, datasource, options, cols = [] } = control
    const isUnheard = (...events: string[]) =>
      !events.some((event) => textOf(control[event]).replace(harmless, '').trim())
    switch (type) {
      case 'calendar':
        return (
          (isOn(control.alloweventmove) && isUnheard('eventdragevent')) ||
          (isOn(control.alloweventresize) && isUnheard('eventresize'))
        )
      case 'tree':
        return isOn(options?.allowdrag) && isUnheard('drangend')
      case 'table':
        return (
          (isOn(control.addrow) || cols.some((column) => fieldOf(column).isOpen)) &&
          lists.some(({ sourcecode }) => shows(control, sourcecode)) &&
          isUnheard(...gridEvents) &&
          ![name, datasource].some((code) => words.has(code ?? ''))
        )
      default:
        return false
    }
  })
}

import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { lateView } from '@/components/host/late-view'
import type { WidgetEntry } from '@/components/widgets/widget'
import { settingAt } from '@/components/widgets/widget/setting-at'
import { defineControl, type ControlDefinition } from '../control'
import { useContainer } from './container-mark'
import { lazilyPlaced } from './placed'

/** The control that places a widget. */
export function widgetControl(
  entry: WidgetEntry,
  more: Omit<Partial<ControlDefinition>, 'type' | 'component'> = {},
): ControlDefinition {
  const view = lateView(entry.view)
  const component = lazilyPlaced(
    () => import('@/components/widgets/widget/WidgetBox.vue'),
    ({ bdev, remotedata, formdata }, config) => {
      return { entry, view, config, bdev, remotedata, formdata, container: useContainer() }
    },
  )
  const drawsAll = Boolean(entry.rows?.isWhole)
  // What a container hands down is there with its row.
  const showsRows = ({ containerbind, isbindparent }: ControlDescriptor) =>
    Boolean(entry.rows) && !isOn(containerbind) && !isOn(isbindparent)
  const preload = () => view.preload()
  const unset = (config: ControlDescriptor) => {
    // What waits for rows that no data set gives never comes.
    const isVain = entry.waitForRows && showsRows(config) && isBlank(settingAt(config, entry.rows?.code))
    return entry.unset?.(config) ?? (isVain ? '未设置数据源，不会显示' : undefined)
  }
  const neededFields = (config: ControlDescriptor) => entry.rows?.values?.(config) ?? []
  return defineControl({
    ...{ type: entry.type, component, preload, drawsAll, showsRows, neededFields, unset },
    ...more,
  })
}

type FieldsOf = (config: ControlDescriptor) => readonly unknown[]

/** A widget that draws the fields that its settings name: without any of its values there is nothing to see. */
export const drawnBy = (
  control: ControlDefinition,
  valueFields: FieldsOf,
  nameFields: FieldsOf = () => [],
): ControlDefinition => ({
  ...control,
  neededFields: (config) => [...valueFields(config), ...nameFields(config)],
  unset(config) {
    const fields = valueFields(config)
    const isEmpty = fields.length > 0 && fields.every(isBlank)
    return control.unset?.(config) ?? (isEmpty ? '未设置要显示的值，不会显示' : undefined)
  },
})

/** The same where each of some `options` may name a field. */
export const drawnByOptions = (control: ControlDefinition, names: readonly string[]): ControlDefinition =>
  drawnBy(control, ({ options }) => names.map((name) => options?.[name]))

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

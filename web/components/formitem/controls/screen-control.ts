import { isOff, recordsIn, type ControlDescriptor } from '@common/design'
import { placeStyle } from '@/components/screencontrol/box-style'
import { screenWidget, type ScreenWidget } from '@/components/screencontrol/screen-widget'
import { widgetControl } from './widget-control'

/** Figures, and what they are called: nobody knows what a figure without a name says. */
function neededFields(config: ControlDescriptor): readonly unknown[] {
  const { isbind, valuefield, numfield, namefield, field, header } = config
  if (isOff(isbind)) return []
  return [
    valuefield ?? numfield,
    namefield,
    field,
    ...recordsIn<ControlDescriptor>(header).map((column) => column.field),
  ]
}

/** The control that places a widget of big screens. */
export const screenControl = (widget: ScreenWidget) =>
  widgetControl(screenWidget(widget), { box: placeStyle, neededFields })

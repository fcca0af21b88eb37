import { placeStyle } from '@/components/screencontrol/box-style'
import { screenWidget, type ScreenWidget } from '@/components/screencontrol/screen-widget'
import { widgetControl } from './widget-control'

/** The control that places a widget of big screens. */
export const screenControl = (widget: ScreenWidget) =>
  widgetControl(screenWidget(widget), { box: placeStyle })

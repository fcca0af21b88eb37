/*
 * Wraps the marquee's entry before the control is built, so its view gets onScreen.
 */
import { onScreen } from '../on-screen'
import { widgetControl } from '../widget-control'
import { marqueeEntry } from '.'

export const screenMarquee = widgetControl(onScreen(marqueeEntry))

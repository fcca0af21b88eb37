/*
 * Makes the big screen carousel from the entry that pages use.
 */
import { onScreen } from '../on-screen'
import { widgetControl } from '../widget-control'
import { carouselEntry } from '.'

export const screenCarousel = widgetControl(onScreen(carouselEntry))

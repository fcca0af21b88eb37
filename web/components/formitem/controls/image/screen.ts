/*
 * Registers the picture for big screens, with a component and box of its own. The view calls
 * imageClick, which runs the design's click script.
 */
import { defineControl } from '../../control'
import { methodOf } from '../../item/item'
import { clickScript } from '../button/events'
import { raisedBox } from '../screen-place'
import ScreenImage from './ScreenImage.vue'

export interface ScreenImageMembers {
  /** 1 for the picture of a card's row, which the script gets too. */
  imageClick(bound: number): void
}

export const screenImage = defineControl({
  type: 'image',
  fitsContent: true,
  box: raisedBox,
  component: ScreenImage,
  events: [{ ...clickScript, params: ['para'], evenBlank: false, throws: false }],
  // The data is added only for a truthy bound; with 0 the script gets just the config. Without a
  // script of that name, the optional call does nothing.
  members: (item): ScreenImageMembers => ({
    imageClick(bound) {
      const { config, remotedata } = item
      const para = bound ? { config, data: remotedata } : { config }
      void methodOf(item, `btn_${config.key ?? ''}_click`)?.(para)
    },
  }),
})

/*
 * Defines the label of big screens, with its data needs and its click.
 */
import { defineControl } from '../../control'
import { isOn, methodOf } from '../../item/item'
import { clickScript } from '../button/events'
import { raisedBox } from '../screen-place'
import ScreenLabel from './ScreenLabel.vue'

export const screenLabel = defineControl({
  type: 'label',
  fitsContent: true,
  box: raisedBox,
  component: ScreenLabel,
  // A binding to the surrounding card wins over isbind, as in screenText, so such a label asks for
  // no rows itself.
  showsRows: ({ isbind, isbindparent }) => isOn(isbind) && !isOn(isbindparent),
  neededFields: ({ field }) => [field],
  events: [{ ...clickScript, params: ['config'], evenBlank: false, throws: false }],
  members: (item) => ({
    // With the key a1 this calls btn_a1_click; if there is no such method, the click does nothing.
    labelClick: () => void methodOf(item, `btn_${item.config.key ?? ''}_click`)?.(item.config),
  }),
})

import { loadPartView } from '@/components/dialogs/views'
import { defineControl } from '../../control'
import { textOf } from '../../item/item'
import { lazilyPlaced } from '../placed'

/** A portal part on a form or a page. A new `objkey` builds it afresh, with its parameters of that moment. */
export const portalpart = defineControl({
  type: 'portalpart',
  component: lazilyPlaced(loadPartView, ({ formdata, filterdata, bdev }, config) => ({
    key: textOf(config.objkey),
    config,
    formdata,
    filterdata,
    bdev,
  })),
})

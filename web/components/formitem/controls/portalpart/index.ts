import { h } from 'vue'
import { loadPartView } from '@/components/dialogs/views'
import { defineControl } from '../../control'
import { textOf, type FormItem } from '../../item/item'
import { lazily } from '../lazily'

/** A portal part on a form or a page. A new `objkey` builds it afresh, with its parameters of that moment. */
export const portalpart = defineControl({
  type: 'portalpart',
  component: lazily(async () => {
    const { default: PartView } = await loadPartView()
    const PlacedPart = ({ item }: { item: FormItem }) => {
      const { config, formdata, filterdata, bdev } = item
      return h(PartView, { key: textOf(config.objkey), config, formdata, filterdata, bdev })
    }
    PlacedPart.props = ['item']
    return { default: PlacedPart as never }
  }),
})

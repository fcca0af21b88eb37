import { isBlank } from '@common/blank'
import { withUnit } from '@/kit/design-values'
import { labelSize } from '@/components/host/label-look'
import { defineControl } from '../../control'
import { optionsOf } from '../../item/item'
import { lazily } from '../lazily'

export const transfer = defineControl({
  type: 'transfer',
  framed: 'group',
  value: { record: 'transfermodel' },
  drawsAll: true,
  showsRows: () => true,
  neededFields: ({ ckey, clabel }) => [ckey, clabel],
  unset: ({ datasource }) => (isBlank(datasource) ? '数据源未设置' : undefined),
  component: lazily(() => import('./Transfer.vue')),
  members: (item) => ({
    get labelfontsize() {
      const size = optionsOf(item.config).labelfontsize
      // Every new one has 14, which stands for the size of all labels.
      return size && size !== 14 ? withUnit(size) : labelSize(item.form.controls.form, item.ismobile)
    },
  }),
})

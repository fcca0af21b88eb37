import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { pageInput } from '../../design/portal-input'

const defaults = {
  type: 'time',
  title: '时间',
  icon: 'icon iconfont icon-time',
  name: '',
  visible: true,
  field: 'time',
  options: controlOptions.time,
}

export const time = defineDesign({
  type: 'time',
  defaults,
  variants: pageInput(defaults, controlOptions.time, { field: 'time' }),
  preview: { labelled: true },
})

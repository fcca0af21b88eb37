import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { buttons } from '@/components/designer/panel/rows'
import { defaultValue } from '../../design/default-values'
import { inputRows, pageRows } from '../../design/input-rows'
import { pageInput } from '../../design/portal-input'

const timeDefault = defaultValue({ kind: 'time' })

const defaults = {
  title: '时间',
  icon: 'icon iconfont icon-time',
  field: 'time',
  options: controlOptions.time,
}

export const time = defineDesign({
  type: 'time',
  defaults,
  variants: pageInput(defaults, controlOptions.time, { field: 'time' }),
  preview: { labelled: true },
  rows: {
    form: inputRows('form', {
      defaultValue: [
        { label: '显示类型', path: 'options.timeformat', editor: buttons('HH:mm', 'HH:mm:ss') },
        timeDefault,
      ],
    }),
    ...pageRows({ defaultValue: [timeDefault] }),
  },
})

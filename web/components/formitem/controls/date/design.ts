import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'

export const date = defineDesign({
  type: 'date',
  defaults: {
    type: 'date',
    title: '日期',
    icon: 'icon iconfont qelu-common-rili-xianxing-xi',
    name: '',
    visible: true,
    field: 'ddate',
    options: controlOptions.date,
  },
  preview: { labelled: true },
})

export const datetime = defineDesign({
  type: 'datetime',
  defaults: {
    type: 'datetime',
    title: '日期时间',
    icon: 'icon iconfont icon-time',
    name: '',
    visible: true,
    field: 'datetime',
    options: controlOptions.datetime,
  },
  preview: { labelled: true },
})

import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import CheckPreview from './CheckPreview.vue'

export const radiogroup = defineDesign({
  type: 'radiogroup',
  defaults: {
    type: 'radiogroup',
    title: '单选组',
    icon: 'icon iconfont qelu-common-xingzhuang-tuoyuanxing',
    name: '',
    visible: true,
    field: '',
    options: controlOptions.radiogroup,
  },
  preview: { labelled: true },
  events: { form: [labelClickEvent] },
})

export const checkbox = defineDesign({
  type: 'checkbox',
  defaults: {
    type: 'checkbox',
    title: '选择框',
    icon: 'icon iconfont qelu-common-kongjianyixuan',
    name: '',
    visible: true,
    field: '',
    options: controlOptions.checkbox,
  },
  preview: { labelled: true, component: CheckPreview },
  events: { form: [labelClickEvent] },
})

export const checkboxgroup = defineDesign({
  type: 'checkboxgroup',
  defaults: {
    type: 'checkboxgroup',
    title: '多选组',
    icon: 'icon iconfont qelu-common-kongjianyixuan',
    name: '',
    visible: true,
    field: '',
    options: controlOptions.checkboxgroup,
  },
  preview: { labelled: true },
  events: { form: [labelClickEvent] },
})

export const switchControl = defineDesign({
  type: 'switch',
  defaults: {
    type: 'switch',
    title: '开关',
    icon: 'icon iconfont qelu-common-gongyezujian-kaiguan',
    name: '',
    visible: true,
    field: '',
    options: controlOptions.switch,
  },
  preview: { labelled: true },
  events: { form: [labelClickEvent] },
})

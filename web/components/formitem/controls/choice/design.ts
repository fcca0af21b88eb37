import { controlOptions, without } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import CheckPreview from './CheckPreview.vue'
import { pageInput } from '../../design/portal-input'

const radioDefaults = {
  type: 'radiogroup',
  title: '单选组',
  icon: 'icon iconfont qelu-common-xingzhuang-tuoyuanxing',
  name: '',
  visible: true,
  field: '',
  options: controlOptions.radiogroup,
}

export const radiogroup = defineDesign({
  type: 'radiogroup',
  defaults: radioDefaults,
  variants: pageInput(radioDefaults, controlOptions.radiogroup),
  preview: { labelled: true },
  events: { form: [labelClickEvent] },
})

const checkDefaults = {
  type: 'checkbox',
  title: '选择框',
  icon: 'icon iconfont qelu-common-kongjianyixuan',
  name: '',
  visible: true,
  field: '',
  options: controlOptions.checkbox,
}

export const checkbox = defineDesign({
  type: 'checkbox',
  defaults: checkDefaults,
  variants: pageInput(checkDefaults, { ...controlOptions.checkboxgroup, defaultValue: ['Option 1'] }),
  preview: { labelled: true, component: CheckPreview },
  events: { form: [labelClickEvent] },
})

const checksDefaults = {
  type: 'checkboxgroup',
  title: '多选组',
  icon: 'icon iconfont qelu-common-kongjianyixuan',
  name: '',
  visible: true,
  field: '',
  options: controlOptions.checkboxgroup,
}

export const checkboxgroup = defineDesign({
  type: 'checkboxgroup',
  defaults: checksDefaults,
  variants: pageInput(checksDefaults, { ...controlOptions.checkboxgroup, defaultValue: ['Option 1'] }),
  preview: { labelled: true },
  events: { form: [labelClickEvent] },
})

const switchDefaults = {
  type: 'switch',
  title: '开关',
  icon: 'icon iconfont qelu-common-gongyezujian-kaiguan',
  name: '',
  visible: true,
  field: '',
  options: controlOptions.switch,
}

export const switchControl = defineDesign({
  type: 'switch',
  defaults: switchDefaults,
  variants: pageInput(switchDefaults, {
    ...without(controlOptions.switch, 'trueval', 'falseval'),
    defaultValue: false,
  }),
  preview: { labelled: true },
  events: { form: [labelClickEvent] },
})

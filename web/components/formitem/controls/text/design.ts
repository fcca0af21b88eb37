import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import { any, filled } from '@/components/designer/panel/conditions'
import type { EventRow } from '@/components/designer/panel/rows'
import { pageInput } from '../../design/portal-input'

const events: readonly EventRow[] = [
  labelClickEvent,
  {
    key: 'txtbtnclickevent',
    label: '按钮点击事件',
    title: '按钮点击事件,参数:pos 位置 pre或end',
    when: any(filled('prechar'), filled('endchar')),
  },
  { key: 'txtfocusevent', label: '焦点事件', title: '焦点事件' },
]

const textDefaults = {
  type: 'text',
  title: '文本框',
  icon: 'icon iconfont qelu-common-biaodanzujian-shurukuang',
  name: '',
  visible: true,
  field: '',
  textlength: 100,
  prechar: '',
  endchar: '',
  predisplay: 'text',
  enddisplay: 'text',
  options: controlOptions.text,
}

export const text = defineDesign({
  type: 'text',
  defaults: textDefaults,
  variants: pageInput(textDefaults, { ...controlOptions.text, breadonly: true }, { textlength: 100 }),
  preview: { labelled: true },
  events: { form: events },
})

const areaDefaults = {
  type: 'textarea',
  title: '多行文本',
  icon: 'icon iconfont qelu-common-icon_shiyongwendang',
  name: '',
  visible: true,
  field: '',
  textlength: 100,
  options: controlOptions.textarea,
}

export const textarea = defineDesign({
  type: 'textarea',
  defaults: areaDefaults,
  variants: pageInput(areaDefaults, { ...controlOptions.textarea, breadonly: true }, { textlength: 100 }),
  preview: { labelled: true },
  events: { form: [labelClickEvent] },
})

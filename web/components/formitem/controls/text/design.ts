import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import { any, filled, on } from '@/components/designer/panel/conditions'
import { number, onOff, select, type EventRow, type PanelRow } from '@/components/designer/panel/rows'
import { commonRules } from '@/lib/format/rules'
import {
  affixes,
  inputGroups,
  inputRows,
  pageRows,
  password,
  placeholder,
  statesWith,
  textLength,
} from '../../design/input-rows'
import { pageInput } from '../../design/portal-input'

const title = [...inputGroups.form.title, textLength]
const validation: PanelRow = {
  label: '验证类型',
  path: 'regex',
  editor: select(() => commonRules().map(({ code, name }) => [code, name]), { free: true }),
}
const lineCount: PanelRow = { label: '显示行数', path: 'options.rows', editor: number() }
const severalLines: readonly PanelRow[] = [
  { label: '文本多行显示', path: 'options.multiline', editor: onOff() },
  { ...lineCount, when: on('options.multiline') },
]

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

const textStates = [...statesWith(), password]

export const text = defineDesign({
  type: 'text',
  defaults: textDefaults,
  variants: pageInput(textDefaults, { ...controlOptions.text, breadonly: true }, { textlength: 100 }),
  preview: { labelled: true },
  rows: {
    form: inputRows('form', {
      title,
      binding: [...inputGroups.form.binding, validation],
      entry: [placeholder, ...affixes, ...severalLines],
      states: textStates,
    }),
    ...pageRows({ entry: [placeholder, ...severalLines], states: textStates }),
  },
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

const areaStates = statesWith({ label: '自动尺寸', path: 'options.autosize', editor: onOff() })

export const textarea = defineDesign({
  type: 'textarea',
  defaults: areaDefaults,
  variants: pageInput(areaDefaults, { ...controlOptions.textarea, breadonly: true }, { textlength: 100 }),
  preview: { labelled: true },
  rows: {
    form: inputRows('form', { title, states: [...areaStates, lineCount] }),
    ...pageRows({ states: [...areaStates, password, lineCount] }),
  },
  events: { form: [labelClickEvent] },
})

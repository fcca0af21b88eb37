import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import { on } from '@/components/designer/panel/conditions'
import type { Panel } from '@/components/designer/panel/panel'
import {
  number,
  onOff,
  select,
  type EventRow,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { commonRules } from '@/lib/format/rules'
import { textOf } from '@/lib/format/text'
import {
  affixes,
  inputGroups,
  inputRows,
  partEvent,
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
  partEvent,
  { key: 'txtfocusevent', label: '焦点事件', title: '焦点事件' },
]

const textDefaults = {
  title: '文本框',
  icon: 'icon iconfont qelu-common-biaodanzujian-shurukuang',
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

/** As a text, which tells a length that somebody has set from the number that areas once came with. */
const areaTitle = [
  ...inputGroups.form.title,
  {
    ...textLength,
    afterEdit: (area: Target, panel: Panel) => panel.edit(area, 'textlength', textOf(area.textlength)),
  },
]

const areaDefaults = {
  title: '多行文本',
  icon: 'icon iconfont qelu-common-icon_shiyongwendang',
  field: '',
  options: controlOptions.textarea,
}

const areaStates = statesWith({ label: '自动尺寸', path: 'options.autosize', editor: onOff() })

export const textarea = defineDesign({
  type: 'textarea',
  defaults: areaDefaults,
  variants: pageInput(areaDefaults, { ...controlOptions.textarea, breadonly: true }, { textlength: 100 }),
  preview: { labelled: true },
  rows: {
    form: inputRows('form', { title: areaTitle, states: [...areaStates, lineCount] }),
    ...pageRows({ states: [...areaStates, password, lineCount] }),
  },
  events: { form: [labelClickEvent] },
})

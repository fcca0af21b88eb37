/*
 * Describes the code editor for the designer, which offers it on forms alone. The rows edit the
 * same paths that the defaults fill, so a new control shows its settings at once.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import {
  boundField,
  display,
  fixedName,
  labelClickEvent,
  spacing,
  titleRow,
} from '@/components/designer/panel/common-rows'
import { area, buttons, onOff, type PanelRow } from '@/components/designer/panel/rows'

/**
 * A choice is stored as it reads, except for the pair: 'csharp' is stored while the button says
 * c#.
 */
const rows: readonly PanelRow[] = [
  fixedName,
  titleRow,
  { label: '提示信息', path: 'memo', editor: area(3) },
  {
    label: '语言',
    path: 'lang',
    editor: buttons('javascript', 'html', 'css', ['csharp', 'c#'], 'json', 'sql'),
  },
  { label: '主题', path: 'theme', editor: buttons('vs', 'vs-dark', 'hc-black') },
  boundField,
  display,
  { label: '宽度', path: 'width', placeholder: '300px' },
  { label: '高度', path: 'height', placeholder: '300px' },
  { label: '必填', path: 'options.required', editor: onOff() },
  ...spacing,
]

/**
 * `lang` and `theme` must be among the values their buttons offer, or no button would match.
 */
export const coder = defineDesign({
  type: 'coder',
  defaults: {
    title: '代码编写',
    icon: 'icon iconfont el-icon-tickets',
    width: '100%',
    height: '300px',
    display: 'block',
    lang: 'javascript',
    theme: 'vs-dark',
    size: '',
    field: '',
    isbind: false,
    options: { fontsize: '16px', keyfield: '', vouchtype: '', required: false },
  },
  preview: { labelled: true },
  rows: { form: rows },
  events: { form: [labelClickEvent] },
})

/*
 * Describes the button with a menu to the designer, with the same rows and events on forms and
 * portal pages. The menu's entries come either from a list typed in the panel or from a remote
 * source, and the bremote switch decides which of the two sets of rows is shown. The preview draws
 * a split button from the text, type, size and padding alone.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import {
  colourKinds,
  display,
  nameRow,
  size,
  spacing,
  verticalAlign,
} from '@/components/designer/panel/common-rows'
import { not, on } from '@/components/designer/panel/conditions'
import { dataSet, list, onOff, select, type EventRow, type PanelRow } from '@/components/designer/panel/rows'
import { SplitButton } from '@/components/shared/dropdown'
import { buttonClass } from '@/kit/controls/button-look'
import { withUnit } from '@/kit/design-values'
import { textOf } from '../../item/item'
import { placed } from '../placed'

/**
 * Used as it is for the remote rows and negated for the typed list, so the two never appear
 * together.
 */
const isRemote = on('bremote')

/**
 * A typed entry starts visible, with an empty cmd and name to fill in; for remote entries,
 * cmdfield and namefield name the fields that hold these.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  { label: '按钮类型', path: 'btntype', editor: select([...colourKinds, ['', '无']]), placeholder: '请选择' },
  ...size,
  { label: '按钮名称', path: 'text' },
  { label: '远程数据源', path: 'bremote', editor: onOff() },
  { label: '数据源:', path: 'datasource', editor: dataSet(['ajax', 'userdef']), when: isRemote },
  { label: '编号字段', path: 'cmdfield', when: isRemote },
  { label: '名称字段', path: 'namefield', when: isRemote },
  {
    label: '下拉按钮',
    path: 'btns',
    editor: list({
      head: {},
      inputs: [
        { path: 'cmd', placeholder: '编号' },
        { path: 'name', placeholder: '名称' },
      ],
      add: { text: '添加新页', entry: () => ({ cmd: '', name: '', visible: true }) },
    }),
    when: not(isRemote),
  },
  display,
  verticalAlign,
  ...spacing,
]

/**
 * The first belongs to the button itself, the second to an entry of its menu, which the script
 * gets as item.
 */
const events: readonly EventRow[] = [
  { key: 'clickevent', label: '点击事件', title: '按钮点击' },
  { key: 'clickevent1', label: '下拉项点击', title: '下拉菜单点击,参数:item' },
]

/** Portal pages show it in groups of buttons. */
export const dropdownbtn = defineDesign({
  type: 'dropdownbtn',
  defaults: {
    title: '下拉按钮',
    icon: 'icon iconfont qelu-common-biaodanzujian-anniu',
    btns: [],
    btntype: 'primary',
    size: 'small',
    margin: '0 0 18px 0',
    padding: '',
    disabled: false,
    clickevent: '',
  },
  /** The button without its menu. */
  preview: {
    still: true,
    component: placed(SplitButton, ({ config: { size } }, { text, btntype, padding }) => ({
      label: textOf(text),
      look: buttonClass({ type: btntype, size }),
      style: { padding: withUnit(padding) || undefined },
    })),
  },
  rows: { form: rows, portal: rows },
  events: { form: events, portal: events },
})

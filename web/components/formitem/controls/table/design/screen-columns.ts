import { is } from '@/components/designer/panel/conditions'
import { buttonKinds, namedSizes, rowsAt } from '@/components/designer/panel/common-rows'
import {
  buttons,
  list,
  number,
  readOnly,
  select,
  text,
  type ListEditor,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { numberFormats } from '@/components/designer/panel/value-formats'
import { textOf } from '@/lib/format/text'
import { portalColumns } from './column-dialogs'
import { bound, custom, kindChoices, typed } from './column-kinds'
import { ownRows } from './column-rows'
import { formatsOf } from './column-value-rows'
import type { ColumnDialog } from './columns'
import { elementList } from './elements'
import { titledField } from './fields'

/** Big screens show tables and edit nothing in them, so their columns have fewer settings. */

const elementRows = (isNew: boolean): readonly PanelRow[] => [
  {
    label: '类型',
    path: 'type',
    editor: select([
      ['button', '按钮'],
      ['tag', '标签'],
    ]),
  },
  { label: '名称', path: 'name', editor: isNew ? text() : readOnly() },
  { label: '标题', path: 'label', when: is('type', 'button') },
  { label: '绑定字段', path: 'field', editor: titledField(), when: is('type', 'tag') },
  { label: '显示类型', path: 'csstype', editor: buttons(...buttonKinds) },
  { label: '尺寸', path: 'size', editor: buttons(...namedSizes) },
]

const { link, add, confirm } = elementList(elementRows)
const elements: ListEditor = {
  link: link && { ...link, text: ({ label }) => textOf(label) },
  add,
  confirm,
}

const shownFormats = numberFormats.filter(([format]) => !/0{5}/.test(textOf(format)))

const rows: readonly PanelRow[] = [
  ...rowsAt(ownRows, 'label', 'parentlabel'),
  { label: '宽度:', path: 'width', editor: number() },
  ...rowsAt(ownRows, 'showoverflow', 'fixed', 'resizable', 'align', 'headeralign'),
  {
    label: '显示类型:',
    path: 'coltype',
    editor: kindChoices('link', 'formula'),
  },
  { label: '绑定字段:', path: 'field', when: bound },
  ...rowsAt(ownRows, 'sortable', 'autosum', 'allownull', 'automerge'),
  { path: 'options.custom', editor: list(elements), when: custom },
  {
    label: '显示类型:',
    path: 'viewtype',
    editor: buttons(['text', '文本'], ['date', '日期'], ['number', '数字'], ['time', '时间']),
    when: typed,
  },
  {
    label: '显示格式串:',
    path: 'viewformatter',
    editor: select((column) => formatsOf(column, shownFormats)),
    when: bound,
  },
]

const { options, ...added } = portalColumns.added

export const screenColumns: ColumnDialog = {
  rows,
  added: { ...added, options: (options as Target).options },
}

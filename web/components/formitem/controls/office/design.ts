/*
 * Sets out what can be configured on an office document in a form. The way of saving steers the
 * rows: a file asks for its folder and name, a binary field for the name of that field. The rows
 * for the file, the read-only and revision switches and the box come from a shared module and are
 * put in order here.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { placeholder } from '@/components/designer/canvas/placeholder'
import { nameRow } from '@/components/designer/panel/common-rows'
import { is, on, onlyWhen } from '@/components/designer/panel/conditions'
import { buttons, onOff, type PanelRow, type EventRow } from '@/components/designer/panel/rows'
import { documentBox, fileRows, readOnlyRow, revisionRow } from './design/document-rows'

/**
 * These values must match the button values of savemode below. A new control starts with "file",
 * so the folder and name show first and docfield stays hidden until "blob" is chosen.
 */
const isFile = is('savemode', 'file')
const isField = is('savemode', 'blob')

/** The kind of the document that a new record starts with, and where documents are kept. */
const storageRows: readonly PanelRow[] = [
  {
    label: '默认显示类型',
    path: 'defmode',
    editor: buttons(['word', 'Word'], ['excel', 'Excel'], ['ppt', 'Ppt']),
  },
  {
    label: '保存类型',
    path: 'savemode',
    editor: buttons(['blob', '二进制字段'], ['file', '文件']),
    note: '1、二进制字段：对应数据模型的表头字段； 2、文件:文件的相对路径',
  },
  { label: '绑定字段名', path: 'docfield', when: isField },
]

/**
 * The password row follows this switch, which has no default below.
 */
const hasRevision = on('revision')

const rows: readonly PanelRow[] = [
  nameRow,
  ...storageRows,
  ...onlyWhen(isFile, fileRows),
  readOnlyRow,
  { label: '禁止拷贝', path: 'nocopy', editor: onOff() },
  revisionRow,
  { label: '修订密码', path: 'revisionpwd', editor: { kind: 'secret' }, when: hasRevision },
  { label: '隐藏工具栏', path: 'hidtoolbar', editor: onOff() },
  { label: '隐藏菜单栏', path: 'hidmenubar', editor: onOff() },
  { label: '禁用保存', path: 'savedisable', editor: onOff() },
  ...documentBox,
]

const events: readonly EventRow[] = [
  { key: 'onloadevent', label: '文档控件加载完事件', title: '文档控件加载完事件,参数:name 文档控件名称' },
]

/**
 * Saving is disabled at first, and whoever designs the form has to turn savedisable off to allow
 * it.
 */
export const office = defineDesign({
  type: 'office',
  defaults: {
    title: '在线文档',
    icon: 'icon iconfont qelu-common-biaodanzujian-anniu',
    text: '在线文档',
    savedisable: true,
    savemode: 'file',
    nocopy: false,
    docpath: '',
    filename: '',
    disabled: false,
    width: '100%',
    height: '100%',
    margin: '',
    padding: '',
    clickevent: '',
  },
  preview: { component: placeholder('在线文档', { sized: true }) },
  rows: { form: rows },
  events: { form: events },
})

/*
 * Describes the WPS document control to the form designer: its starting settings, the rows of its
 * panel and the events that can hold scripts. Rows for the file, read-only use, revisions and the
 * box come from the shared document rows, and the kind of document and the rights are added here.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { nameRow } from '@/components/designer/panel/common-rows'
import { buttons, check, onOff, type PanelRow, type EventRow } from '@/components/designer/panel/rows'
import { documentBox, fileRows, readOnlyRow, revisionRow } from '../office/design/document-rows'

/**
 * The first row has no path, so it stores nothing and is there for its note: a script that runs
 * before the document loads can change these rights.
 */
const rights: readonly PanelRow[] = [
  {
    label: '文档权限',
    editor: { kind: 'info', text: () => '' },
    note: '可在文档控件加载前事件中动态控制权限',
  },
  { label: '评论', path: 'comment', editor: check() },
  { label: '拷贝', path: 'copy', editor: check() },
  { label: '下载', path: 'download', editor: check() },
  { label: '打印', path: 'print', editor: check() },
  { label: '预览', path: 'read', editor: check() },
  { label: '编辑', path: 'update', editor: check() },
]

const rows: readonly PanelRow[] = [
  nameRow,
  ...fileRows,
  {
    label: '文档类型',
    path: 'doctype',
    editor: buttons(['Writer', 'Word'], ['Spreadsheet', 'Excel'], ['Presentation', 'PPT'], ['Pdf', 'Pdf']),
  },
  ...rights,
  {
    label: '禁止自动加载',
    path: 'notautoload',
    editor: onOff(),
    note: '可以通过调用 initDocument()方法自定义初始化时间点',
  },
  readOnlyRow,
  revisionRow,
  ...documentBox,
]

const events: readonly EventRow[] = [
  {
    key: 'onbeforeloadevent',
    label: '文档控件加载前事件',
    title:
      '文档控件加载前事件,参数:docpara(文档控件参数对象，控制文档编辑、下载等权限),docinfo（文档路径、文件名）',
  },
  {
    key: 'onloadevent',
    label: '文档控件加载完事件',
    title: '文档控件加载完事件,参数:docinstance 文档控件实例对象',
  },
]

/**
 * Of the rights above, `read` alone is set at the start; the other five have no value until they
 * are ticked.
 */
export const wpsdoc = defineDesign({
  type: 'wpsdoc',
  defaults: {
    title: 'WPS文档',
    icon: 'icon el-icon-edit-outline',
    text: 'WPS文档',
    savedisable: true,
    savemode: 'file',
    nocopy: false,
    docpath: '',
    filename: '',
    doctype: 'Writer',
    read: true,
    disabled: false,
    width: '100%',
    height: '100%',
    margin: '',
    padding: '',
    clickevent: '',
  },
  rows: { form: rows },
  events: { form: events },
})

/*
 * Holds panel rows for a document's file, modes and box. They carry no conditions of their own, so
 * a design that needs one adds it, as the office design does by wrapping fileRows in onlyWhen.
 */
import { plainSpacing } from '@/components/designer/panel/common-rows'
import { onOff, type PanelRow } from '@/components/designer/panel/rows'

/** What office documents and online documents share. */

export const fileRows: readonly PanelRow[] = [
  { label: '文件目录', path: 'docpath', note: '填写根目录相对路径，如 doc/files/' },
  { label: '文件名称', path: 'filename', placeholder: '例如: 123.docx' },
]

export const readOnlyRow: PanelRow = { label: '只读', path: 'readonly', editor: onOff() }
export const revisionRow: PanelRow = { label: '修订模式', path: 'revision', editor: onOff() }

export const documentBox: readonly PanelRow[] = [
  { label: '高度', path: 'height', placeholder: '默认 400px' },
  { label: '宽度', path: 'width', placeholder: '默认 100%' },
  ...plainSpacing,
]

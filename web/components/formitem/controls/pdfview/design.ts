/*
 * Describes the PDF viewer to the form designer: the settings that a new one starts with, the rows
 * of its property panel and the script event it offers. Rows and event are given for forms. Each
 * setting that a row edits lies directly on the config, not under `options`.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { display, fixedName, spacing } from '@/components/designer/panel/common-rows'
import { onOff, type PanelRow, type EventRow } from '@/components/designer/panel/rows'

const rows: readonly PanelRow[] = [
  fixedName,
  { label: '禁止下载', path: 'notdownload', editor: onOff() },
  display,
  { label: '宽度', path: 'width', placeholder: '300px' },
  { label: '高度', path: 'height', placeholder: '300px' },
  { label: '文件路径', path: 'url' },
  ...spacing,
]

/**
 * The key has to match the one in `pdfEvents`, which declares the script behind it.
 */
const events: readonly EventRow[] = [
  {
    key: 'showevent',
    label: '查看前事件',
    title: '查看前事件,参数:config，通过修改config.url指定pdf地址(可以指定为相对于程序根目录的相对路径)',
  },
]

export const pdfview = defineDesign({
  type: 'pdfview',
  defaults: {
    title: 'PDF查看',
    icon: 'icon iconfont el-icon-reading',
    display: 'block',
    height: '200px',
    width: '100%',
    url: '',
    options: {
      labelcolor: '',
      labelfontsize: '14',
      defaultValue: false,
      locked: false,
      required: false,
      disabled: false,
    },
  },
  rows: { form: rows },
  events: { form: events },
})

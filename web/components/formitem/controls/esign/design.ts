/*
 * Describes the signature button to the designer, for forms only: the look of the button, the size
 * of the signing area and the script that runs once someone has signed.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import {
  buttonKinds,
  display,
  fixedName,
  ownSizes,
  phoneSizes,
  spacing,
} from '@/components/designer/panel/common-rows'
import { buttons, type PanelRow, type EventRow } from '@/components/designer/panel/rows'

/**
 * The button has two sizes, btnsize and, for phones, btnsize1.
 */
const rows: readonly PanelRow[] = [
  fixedName,
  { label: '按钮名称', path: 'title' },
  display,
  { label: '宽度', path: 'signwidth', placeholder: '300px' },
  { label: '高度', path: 'signheight', placeholder: '300px' },
  {
    label: '按钮类型',
    path: 'btntype',
    editor: buttons(...buttonKinds, ['', '无']),
  },
  { label: '按钮大小', path: 'btnsize', editor: buttons(...ownSizes) },
  { label: '按钮大小-移动端', path: 'btnsize1', editor: buttons(...phoneSizes) },
  ...spacing,
]

const events: readonly EventRow[] = [
  { key: 'signedevent', label: '签名完成事件', title: '签名完成事件,参数:imgdata (base64格式图片字符串)' },
]

/**
 * A new one starts at 800 by 600, so the 300px placeholders show only after a size is cleared.
 */
export const esign = defineDesign({
  type: 'esign',
  defaults: {
    title: '签名',
    icon: 'icon iconfont el-icon-tickets',
    signwidth: '800',
    signheight: '600',
    btntype: 'primary',
    btnsize: 'small',
    display: 'block',
    size: '',
    field: '',
    options: { fontsize: '16px', keyfield: '', vouchtype: '' },
  },
  preview: { frame: 'grid' },
  rows: { form: rows },
  events: { form: events },
})

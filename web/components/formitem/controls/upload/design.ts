import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import type { EventRow } from '@/components/designer/panel/rows'

const events: readonly EventRow[] = [
  labelClickEvent,
  {
    key: 'clickevent',
    label: '点击事件',
    title: '按钮点击，参数data 通过return false 来禁止平台默认操作',
  },
  { key: 'uploadevent', label: '上传后事件', title: '文件上传后,参数:file, fileList,fileCount' },
  {
    key: 'beforedelevent',
    label: '删除前事件',
    title: '文件删除前,参数:file, fileList,classcode，阻止删除使用 return false',
  },
  { key: 'delevent', label: '删除后事件', title: '文件删除后,参数:file, fileList,classcode' },
]

export const upload = defineDesign({
  type: 'upload',
  defaults: {
    type: 'upload',
    title: '附件',
    icon: 'icon iconfont qelu-RectangleCopy7',
    name: '',
    visible: true,
    display: '',
    voucherno: '',
    keyid: '',
    field: '',
    isfilter: false,
    options: controlOptions.upload,
  },
  variants: { screen: { preview: { labelled: true } } },
  events: { form: events },
})

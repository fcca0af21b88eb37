import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { copiedField, labelClickEvent, titleRow } from '@/components/designer/panel/common-rows'
import { all, is, off, on, setAndOff } from '@/components/designer/panel/conditions'
import { buttons, number, onOff, type EventRow, type PanelRow } from '@/components/designer/panel/rows'
import { ServerType } from '@/lib/server'
import { disabledSwitch, emptyField, inputGroups, inputRows, pageField } from '../../design/input-rows'

const isMany = on('options.multiple')
/** One file alone is a value of the record. */
const isValue = off('options.multiple')
const wasMany = setAndOff('options.multiple')

const storing: readonly PanelRow[] = [
  { label: '文件夹名称', path: 'options.atttype', placeholder: '不填默认系统路径' },
  {
    label: '路由名称',
    path: 'options.route',
    placeholder: '不填默认系统路径',
    when: () => ServerType() === 'core',
  },
]

const listing: PanelRow = {
  label: '显示模式',
  path: 'options.listtype',
  editor: buttons(['picture-card', '卡片'], ['text', '列表'], ['default', '简约']),
}

const reading: readonly PanelRow[] = [
  {
    label: '智能识别',
    path: 'options.ocrtype',
    editor: buttons(['invoice', '发票'], ['ocrcard', '卡证OCR'], ['ocr', '普通OCR'], ['', '无']),
  },
  {
    label: '发票识别类型',
    path: 'options.invoicetype',
    placeholder: '自定义该处识别的发票类型标识',
    when: is('options.ocrtype', 'invoice'),
  },
  {
    label: '识别证件类型',
    path: 'options.cardtype',
    editor: buttons(
      ['idcard', '身份证'],
      ['bankcard', '银行卡'],
      ['business_license', '营业执照'],
      ['passport', '护照'],
      ['social_security_card', '社保卡'],
      ['household_register', '户口本'],
      ['marriage_certificate', '结婚证'],
      ['divorce_certificate', '离婚证'],
      ['vehicle_license', '行驶证'],
      ['driving_license', '驾驶证'],
      ['vehicle_certificate', '车辆合格证'],
      ['vehicle_registration_certificate', '车辆登记证'],
    ),
    note: '如果使用百度ocr，则需要指定对应的证件类型',
    when: is('options.ocrtype', 'ocrcard'),
  },
]

const multiple: PanelRow = { label: '多文件上传', path: 'options.multiple', editor: onOff() }

/** One file or many, and what either has. */
const counting: readonly PanelRow[] = [
  { ...multiple, afterEdit: emptyField },
  {
    label: '附件排序字段',
    path: 'options.sortfield',
    editor: buttons(['ddate', '上传时间'], ['name', '附件名称']),
    when: isMany,
  },
  {
    label: '排序方式',
    path: 'options.sorttype',
    editor: buttons(['asc', '升序'], ['desc', '降序']),
    when: isMany,
  },
  { label: 'Base64存储', path: 'options.base64', editor: onOff(), when: wasMany },
  {
    label: '图片限制大小',
    path: 'options.imgsize',
    editor: number(),
    placeholder: '默认200k',
    when: all(wasMany, on('options.base64')),
  },
  { label: '必填', path: 'options.notempty', editor: onOff() },
  { label: '*分类编号', path: 'options.classcode', placeholder: '分类编号', when: isMany },
  { label: '*分类名称', path: 'options.classname', placeholder: '分类名称', when: isMany },
]

const accepting: readonly PanelRow[] = [
  { label: '图片自动压缩', path: 'options.autocompress', editor: onOff() },
  {
    label: '压缩级别',
    path: 'options.autocompresslevel',
    editor: buttons(['1', '低'], ['2', '中'], ['3', '高']),
    when: on('options.autocompress'),
  },
  {
    label: '限定文件类型',
    path: 'options.accept',
    placeholder: '.docx,.jpg,.xlsx',
    note: '图片类: image/* 视频: video/*，其他类型使用 .扩展名，如 .docx ,逗号隔开；在移动端安卓机型，设定为image/*会自动调出拍照或相册功能',
  },
]

const onPhones: readonly PanelRow[] = [
  {
    label: '移动端使用H5附件上传默认',
    path: 'options.h5upload',
    editor: onOff(),
    note: '钉钉、微信、app有效',
  },
  {
    label: '只允许拍照',
    path: 'options.capture',
    editor: onOff(),
    note: '钉钉、微信、app有效',
    when: off('options.h5upload'),
  },
]

const pictureSize: readonly PanelRow[] = [
  { label: '图片宽度', path: 'options.width', editor: number() },
  { label: '图片高度', path: 'options.height', editor: number() },
]

/** Several files stand under the name of their class. */
const titles: readonly PanelRow[] = [
  { ...titleRow, when: isValue },
  { ...titleRow, when: isMany, note: '多文件附件在页面上显示“分类名称”' },
]

/** Its title always stands above the files. */
const besideFiles = ['labelPosition', 'labelwidth']
const withoutPlace = (rows: readonly PanelRow[]) =>
  rows.filter(({ path = '' }) => !besideFiles.includes(path))

const noValue = { size: [], defaultValue: [], states: [disabledSwitch] }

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
    title: '附件',
    icon: 'icon iconfont qelu-RectangleCopy7',
    voucherno: '',
    keyid: '',
    field: '',
    isfilter: false,
    options: controlOptions.upload,
  },
  variants: { screen: { preview: { labelled: true } } },
  rows: {
    form: inputRows('form', {
      ...noValue,
      naming: withoutPlace(inputGroups.form.naming),
      title: [...titles, ...withoutPlace(inputGroups.form.title).filter((row) => row !== titleRow)],
      binding: [
        ...storing,
        listing,
        ...reading,
        ...counting,
        ...accepting,
        { ...copiedField, when: isValue },
      ],
      entry: [...onPhones, ...pictureSize],
    }),
    portal: inputRows('portal', {
      ...noValue,
      binding: [...accepting, multiple, { ...pageField, when: isValue }],
      entry: pictureSize,
    }),
  },
  events: { form: events },
})

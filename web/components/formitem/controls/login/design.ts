import { defineDesign } from '@/components/designer/core/control-design'
import { nameRow } from '@/components/designer/panel/common-rows'
import { on } from '@/components/designer/panel/conditions'
import { buttons, onOff, type PanelRow, type EventRow } from '@/components/designer/panel/rows'
import LoginPreview from './LoginPreview.vue'

/**
 * Shared by the slogan's rows, so that its two lines and its padding appear and disappear together
 * with the switch.
 */
const hasSlogan = on('slogonvisible')
const pictureNote = '/zolva/img/loginbg 目录下图片名称'

/**
 * The alignment choices are stored as CSS flex values, and the two picture rows expect file names
 * within the folder that their note gives.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  {
    label: '限定类型',
    path: 'logintype',
    editor: buttons(['inner', '内部用户'], ['outer', '外部用户'], ['all', '全部']),
  },
  { label: '显示左侧标语', path: 'slogonvisible', editor: onOff() },
  { label: '上句', path: 'lefttitle', when: hasSlogan },
  { label: '下句', path: 'lefttitle1', when: hasSlogan },
  { label: '标语内边距', path: 'slogonpadding', placeholder: '例如 5px', when: hasSlogan },
  { label: '登录框边距', path: 'loginmargin' },
  {
    label: '元素对齐方式',
    path: 'flexalign',
    editor: buttons(['flex-start', '居左'], ['flex-end', '居右'], ['center', '居中对齐']),
  },
  { label: '背景图', path: 'bgimg', note: pictureNote },
  { label: 'logo图片', path: 'logoimg', note: pictureNote },
  { label: 'logo宽度', path: 'logowidth' },
  { label: 'logo高度', path: 'logoheight' },
]

const events: readonly EventRow[] = [
  {
    key: 'clickevent',
    label: '登录成功后事件',
    title: "登录成功后事件,参数logininfo,结构{usercode:'',pwd:''}",
  },
]

/**
 * The preview empties the box height, which index.ts sets to 100%, so the control does not claim
 * the full height on the canvas.
 */
export const login = defineDesign({
  type: 'login',
  defaults: {
    title: '登录组件',
    icon: 'icon iconfont qelu-common-hezuohuobanmiyueguanli',
    cols: [],
    options: {},
  },
  preview: { component: LoginPreview, box: () => ({ height: '' }) },
  rows: { form: rows },
  events: { form: events },
})

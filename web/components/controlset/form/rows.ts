/*
 * Describes the settings of a whole form as plain data: a row names its label, the path its value
 * is stored under and, where needed, an editor, a condition and a hook to run after an edit.
 * `panelRows` hands this list out unchanged when the form itself is selected, so the order here is
 * the order of the rows. Conditions used by several rows are built once above the list. One hook
 * reaches across rows: editing `headstyle` also rewrites `forebgcolor`, which has a row of its own
 * further down.
 */
import { heading, buttons, buttonsOf, colour, list, number, onOff } from '@/components/designer/panel/rows'
import type { PanelRow, Target } from '@/components/designer/panel/rows'
import { is, not, on } from '@/components/designer/panel/conditions'
import type { Panel } from '@/components/designer/panel/panel'
import { sizes } from '@/components/designer/panel/common-rows'
import { getPhrase } from '@/lib/translation'

/** Underlined inputs stand on white; any other style takes the foreground colour of all forms. */
function setBgColor(form: Target, panel: Panel): void {
  // This reads the style already stored, so it has to run after the edit, not before. It
  // overwrites in both directions: 'underline' writes '#fff', while '' or a missing style writes
  // undefined. A foreground colour picked by hand is therefore lost whenever the style is edited.
  panel.edit(form, 'forebgcolor', form.headstyle === 'underline' ? '#fff' : undefined)
}

/** Each deployment has its own default. */
const spacing = (label: string, path: string, usual: () => string): PanelRow => ({
  label,
  path,
  // A getter, because the list is built while the module loads and `window.globalinfo` need not be
  // filled by then; a plain property would call `usual()` at once. Spreading such a row into a new
  // object reads the getter and freezes its text.
  get placeholder() {
    return getPhrase('默认', usual())
  },
})

/**
 * Shared by the PC row and the mobile row, which differ in path only, `uiSize` and `uiSize1`.
 */
const controlSizes = buttonsOf(sizes, { unset: 'small' })
/**
 * Each pair is the stored value, then the text shown. Inputs have a `labelPosition` row with
 * choices of their own, so a position added here does not reach them.
 */
const labelPositions = buttons(['left', '居左'], ['top', '居上'], ['right', '居右'])
/**
 * Shared by the four watermark rows, which stand apart from their switch with two style rows in
 * between.
 */
const hasWater = on('water.show')
/**
 * The stored flag says hide, so the condition is turned round: switching `hideapprove` on takes
 * away the position and grid line rows.
 */
const hasApproval = not(on('hideapprove'))
/**
 * 'def' has to match the last choice of the `pointpos` row. With 'lt' or another corner the four
 * margin rows stay away.
 */
const hasOwnPlace = is('pointpos', 'def')

/** The settings of a whole form. */
export const formRows: readonly PanelRow[] = [
  { label: '标题', path: 'title' },
  { label: '标签位置', path: 'labelPosition', editor: labelPositions },
  { label: '移动端标签位置', path: 'labelPosition1', editor: labelPositions },
  { label: '标签宽度', path: 'labelWidth' },
  { label: '标签提示显示颜色', path: 'memocolor', editor: colour() },
  { label: '标签提示显示风格', path: 'memostyle', editor: buttons(['dark', '暗色'], ['light', '白色']) },
  { label: 'PC端组件尺寸', path: 'uiSize', editor: controlSizes },
  { label: '移动端组件尺寸', path: 'uiSize1', editor: controlSizes },
  {
    label: '窗体样式名称(clsss名称)',
    path: 'cssname',
    note:
      '作为当前窗体总的class名称，用于限定窗体样式的作用范围，窗体样式中定义的css样式都要以该名称作为前缀，' +
      '否则会影响所有窗体的样式',
  },
  { label: '显示水印', path: 'water.show', editor: onOff() },
  {
    label: '移动端显示样式',
    path: 'mobilestyle',
    editor: buttons(['same', '跟PC一致'], ['mobile', '移动端风格']),
    note: '如果选择移动端风格，在form元素上会增加一个css样式名:form_mobile',
  },
  {
    label: '表头显示风格',
    path: 'headstyle',
    editor: buttons(['', '标准文本框'], ['underline', '带底线文本框']),
    note:
      '1、如果选择"带底线文本框"，窗体前景色会自动置为白色，所有表体文本框只显示底部线条\n' +
      '2、可以在zolva/go.htm的window.globalinfo变量中进行全局修改显示风格及文本框标题颜色等信息，' +
      '详见开发文档“全局表单样式修改”章节',
    afterEdit: setBgColor,
  },
  { label: '水印字体大小', path: 'water.fontsize', when: hasWater },
  { label: '水印宽度', path: 'water.width', editor: number(), when: hasWater },
  { label: '水印高度', path: 'water.height', editor: number(), when: hasWater },
  { label: '水印文字', path: 'water.text', when: hasWater },
  { label: '暂停使用', path: 'stopuse', editor: onOff() },
  { label: '登陆验证', path: 'checklogin', editor: onOff() },
  spacing('窗体外边距', 'margin', () => window.globalinfo.formstyle.margin),
  spacing('窗体内边距', 'padding', () => window.globalinfo.formstyle.padding),
  spacing('窗体外边距-移动', 'margin1', () => window.globalinfo.formstyle_mobile.margin),
  spacing('窗体内边距-移动', 'padding1', () => window.globalinfo.formstyle_mobile.padding),
  { label: '窗体背景色', path: 'bgcolor', editor: colour() },
  { label: '窗体前景色', path: 'forebgcolor', editor: colour() },
  { label: '文本框标题字体大小', path: 'lablefontsize' },
  { label: '只读文本框标题颜色', path: 'labelcolor_readonly', editor: colour(), note: '默认 #757575' },
  { label: '可编辑文本框标题颜色', path: 'labelcolor', editor: colour(), note: '默认 #1d1f1f' },
  { label: '必填文本框标题颜色', path: 'labelcolor_notnull', editor: colour(), note: '默认 #1d1f1f' },
  { label: '不显示审批内容', path: 'hideapprove', editor: onOff() },
  {
    label: '审批区域位置',
    path: 'approvepos',
    editor: buttons(['top', '上部'], ['bottom', '下部']),
    when: hasApproval,
  },
  { label: '显示审批流表格纵格线', path: 'gridborder', editor: onOff(), when: hasApproval },
  { label: '允许订阅', path: 'bsubscribe', editor: onOff() },
  { label: '允许查看单据日志', path: 'bviewlog', editor: onOff() },
  { label: '允许暂存', path: 'btempsave', editor: onOff() },
  { label: '允许转发', path: 'bredirect', editor: onOff() },
  { label: '允许栏目设置', path: 'bitemset', editor: onOff() },
  {
    label: '自定义栏目',
    path: 'toolbtns',
    note: '图标填写图片根目录相对地址。只保存，此处的页面不显示',
    editor: list({
      inputs: [
        { path: 'code', placeholder: '编号' },
        { path: 'name', placeholder: '名称' },
        { path: 'icon', placeholder: '图标' },
      ],
      add: { text: '添加项目', entry: () => ({ code: '', name: '', icon: '' }) },
    }),
  },
  { label: '圆点默认位置', editor: heading() },
  {
    label: '停靠位置',
    path: 'pointpos',
    editor: buttons(['lt', '左上'], ['lb', '左下'], ['rt', '右上'], ['rb', '右下'], ['def', '自定义']),
  },
  { label: '右边距', path: 'pointright', when: hasOwnPlace },
  { label: '左边距', path: 'pointleft', when: hasOwnPlace },
  { label: '上边距', path: 'pointtop', when: hasOwnPlace },
  { label: '下边距', path: 'pointbottom', when: hasOwnPlace },
]

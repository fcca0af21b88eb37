/*
 * Holds the words of the rich text editor and hands them out in the user's language. The table's
 * values are Chinese wordings that double as the keys given to getLang. editorTexts looks up the
 * whole table at each call, and sheetTexts turns some of its result into custom properties for a
 * style sheet.
 */
import type { EditorTexts } from '@/kit/richtext/editor'
import { getLang } from '@/lib/translation'

const texts = {
  size: '字号',
  sizeSmall: '小',
  sizeNormal: '标准',
  sizeLarge: '大',
  bold: '加粗',
  italic: '斜体',
  underline: '下划线',
  strike: '删除线',
  blockquote: '引用',
  'code-block': '代码',
  header: '标题级别',
  header1: '一级标题',
  header2: '二级标题',
  listordered: '编号列表',
  listbullet: '项目列表',
  scriptsub: '下标',
  scriptsuper: '上标',
  'indent-1': '减少缩进',
  'indent+1': '增加缩进',
  directionrtl: '从右向左书写',
  font: '字体',
  clean: '清除格式',
  link: '链接',
  image: '图片',
  color: '文字颜色',
  background: '背景颜色',
  align: '对齐方式',
  address: '链接地址',
  change: '修改',
  remove: '删除',
  // Pictures.
  altTip: '按住 Alt 键等比缩放',
  floatLeft: '左',
  center: '居中',
  floatRight: '右',
  restore: '还原',
  inputTip: '按回车键确认',
  toolbarLabel: '图片工具',
  handlerLabel: '调整大小',
  editAttributesLabel: '说明',
  attributesPanelLabel: '图片说明',
  altTextLabel: '替代文字',
  titleTextLabel: '标题',
  saveLabel: '保存',
  cancelLabel: '取消',
}

/**
 * Translates when called, not when the module loads, so each call asks getLang afresh.
 */
export function editorTexts(): EditorTexts {
  return Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, getLang(text)]))
}

/** The words that the editor's style sheet writes. */
export function sheetTexts(words: EditorTexts): Record<string, string> {
  const written = ['sizeSmall', 'sizeNormal', 'sizeLarge', 'address', 'change', 'remove', 'saveLabel']
  // The quotes that JSON.stringify adds make each value a CSS string: 小 under sizeSmall becomes
  // --text-sizeSmall with the value "小". Bare words wouldn't work as generated content.
  return Object.fromEntries(written.map((key) => [`--text-${key}`, JSON.stringify(words[key])]))
}

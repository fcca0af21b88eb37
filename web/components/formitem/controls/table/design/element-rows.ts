/*
 * Describes the form for one part of a custom column, as rows that tie a label and an editor to a
 * path on that part. The part's `type` decides which rows appear, through the conditions set up
 * once below. The rows themselves are built anew on each call, since the editor of the name
 * depends on `isNew`. Where `field` or `showtext` occurs in two rows, their conditions name
 * different types, so the two never show together.
 */
import { partKinds } from '@common/fields/part-kinds'
import { all, is, not, off, on, onlyWhen } from '@/components/designer/panel/conditions'
import {
  area,
  buttons,
  buttonsOf,
  colour,
  list,
  number,
  onOff,
  readOnly,
  select,
  text,
  type PanelRow,
} from '@/components/designer/panel/rows'
import { buttonKinds, sizes } from '@/components/designer/panel/common-rows'
import { openIconPage } from '@/components/designer/panel/icon-page'
import { titledField } from './fields'
import { openedFormRows } from './opened-form-rows'

/**
 * Given several types, the condition holds for any one of them, as in the row that binds a field
 * for tags, images and links alike.
 */
const kind = (...types: string[]) => is('type', ...types)
const button = kind('button')
/**
 * This text is compared with the stored `type`, so the spelling must stay exactly as it is, here
 * and in the other conditions that use it.
 */
const progress = kind('proccess')
/**
 * Works by exclusion: a type added to `partKinds` later gets the rows for display type, plain
 * style and round corners unless it is named here. A `link` passes this test as well, and only the
 * size row turns it away again.
 */
const plainKind = not(kind('proccess', 'rate', 'icon'))

/**
 * Turns each entry into a pair of stored value and shown name, in the order of `partKinds`: `tag:
 * { name: 'Tag' }` would give `['tag', 'Tag']`.
 */
export const elementKinds = Object.entries(partKinds).map(([type, { name }]) => [type, name] as const)

/** What can be set of a part of a custom column. Scripts know it by its name, which holds from the first save on. */
export const elementRows = (isNew: boolean): readonly PanelRow[] => [
  {
    label: '类型',
    path: 'type',
    editor: select(elementKinds),
  },
  { label: '名称', path: 'name', editor: isNew ? text() : readOnly() },
  { label: '点击提示', path: 'clickwarn', editor: onOff(), when: button },
  { label: '提示信息', path: 'warnmsg', when: all(button, on('clickwarn')) },
  { label: '字段绑定', path: 'isbind', editor: onOff(), when: button },
  { label: '标题', path: 'label', when: all(button, off('isbind')) },
  { label: '绑定字段', path: 'field', editor: titledField(), when: all(button, on('isbind')) },
  {
    label: '超链接模板',
    path: 'linktemplate',
    note: '通过{字段名}表示行字段值,如 https://www.example.com/person?code={personcode}',
    when: kind('link'),
  },
  {
    label: '绑定字段',
    path: 'field',
    editor: titledField(),
    when: kind('tag', 'proccess', 'rate', 'image', 'link', 'linkbutton'),
  },
  {
    label: '图标css名称',
    path: 'iconname',
    beside: { text: '查看图标', icon: 'el-icon-info', run: openIconPage },
    when: kind('icon'),
  },
  { label: '图标标题', path: 'icontitle', when: kind('icon') },
  { label: '字体大小', path: 'iconfontsize', placeholder: '默认16px', when: kind('icon') },
  { label: 'css样式', path: 'iconcss', editor: area(2), when: kind('icon') },
  { label: '宽度', path: 'width', editor: number(), when: kind('image') },
  { label: '高度', path: 'height', editor: number(), when: kind('image') },
  { label: '最大值', path: 'maxrate', editor: number(), when: kind('rate') },
  { label: '显示数值', path: 'showtext', editor: onOff(), when: kind('rate') },
  ...onlyWhen(progress, [
    { label: '进度条类型', path: 'processtype', editor: buttons('line', 'circle', 'dashboard') },
    { label: '进度条宽度', path: 'strokewidth', editor: number() },
    { label: '画布宽度', path: 'proccesswidth', editor: number(), when: not(is('processtype', 'line')) },
    { label: '显示数据', path: 'showtext', editor: onOff() },
    { label: '内测显示文本', path: 'textinside', editor: onOff(), when: on('showtext') },
    { label: '自定义颜色区间', path: 'customcolor', editor: onOff() },
    {
      label: '进度条颜色区间',
      path: 'colors',
      editor: list({
        inputs: [
          { label: '颜色', path: 'color', editor: colour() },
          { path: 'percentage', editor: number({ min: 0, max: 100 }), placeholder: '数值' },
        ],
        add: { text: '添加', entry: () => ({ color: '', percentage: 10 }) },
      }),
      when: on('customcolor'),
    },
    {
      label: '进度条状态字段(success/exception/warning)',
      path: 'statusfield',
      editor: titledField(),
      when: off('customcolor'),
    },
  ]),
  {
    label: '显示类型',
    path: 'csstype',
    editor: buttons(...buttonKinds, ['', '无']),
    when: plainKind,
  },
  ...openedFormRows(kind('linkbutton'), '500px'),
  ...onlyWhen(plainKind, [
    { label: '尺寸', path: 'size', editor: buttonsOf(sizes, { unset: 'small' }), when: not(kind('link')) },
    { label: '朴素风格', path: 'plain', editor: onOff() },
    { label: '圆角', path: 'round', editor: onOff() },
  ]),
  {
    label: '主题',
    path: 'effect',
    editor: buttons(['dark', '深色'], ['light', '亮色'], ['plain', '简约']),
    when: kind('tag'),
  },
]

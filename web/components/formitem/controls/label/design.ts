/*
 * Describes the label to the page designer: starting settings, property rows, canvas preview and
 * events for forms, portal pages and big screens. Forms and portal pages build their panels from
 * the same row lists in a different order, while screens have rows and defaults of their own. The
 * rows only write settings into the control's config; label-text.ts, members.ts and screen-text.ts
 * read them back when the text is worked out. Setting names and option values must therefore agree
 * on both sides.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import {
  buttonKinds,
  distances,
  fixedName,
  mobileHidden,
  position,
} from '@/components/designer/panel/common-rows'
import { is, notEmptyText, off, on } from '@/components/designer/panel/conditions'
import {
  area,
  buttons,
  colour,
  list,
  number,
  onOff,
  select,
  type EventRow,
  type PanelRow,
} from '@/components/designer/panel/rows'
import { dateFormats, numberFormats, timeFormats } from '@/components/designer/panel/value-formats'
import { getLang } from '@/lib/translation'
import {
  disabledSwitch,
  formField,
  inputRows,
  noBox,
  pageField,
  requiredSwitch,
} from '../../design/input-rows'
import { portalInput } from '../../design/portal-input'
import { sampled } from '../../design/preview'
import { binding, contentField, placing } from '../gauges/design'
import Label from './Label.vue'
import type { LabelItem } from './members'

/**
 * Offered only while the label is a link, the same condition on options.blink that events.ts puts
 * on the script.
 */
const clickEvent: EventRow = {
  key: 'clickevent',
  label: '点击事件',
  title: '超链接点击,参数:itemdata(绑定容器中有效)',
  when: on('options.blink'),
}

/**
 * Used twice: as the form's defaults and as the first argument of portalInput, so a change here is
 * handed to both.
 */
const defaults = {
  title: '文本',
  icon: 'icon iconfont qelu-common-xingzhuang-wenzi',
  field: '',
  textalign: 'left',
  options: {
    labelcolor: '',
    labelfontsize: '14',
    defaultValue: '',
    locked: false,
    customClass: '',
    enumarr: [],
  },
}

/**
 * The spread makes a copy, so the added note does not show on other controls that use
 * requiredSwitch. The note warns that a label takes no input, which means an empty required field
 * blocks saving.
 */
const labelStates = [disabledSwitch, { ...requiredSwitch, note: '标签不能录入，字段为空时无法保存' }]

const alignment: PanelRow = {
  label: '水平排列方式',
  path: 'textalign',
  editor: select([
    ['left', '左对齐'],
    ['right', '右对齐'],
    ['center', '居中对齐'],
  ]),
}

/**
 * The format row appears once a field is bound, and the enumeration list once the format is
 * 'custome'. That spelling is the stored value which label-text.ts compares with, so it has to
 * stay the same in both places. With an entry of code 2 and name 已发货, the value 2 reads 已发货.
 */
const shownText: readonly PanelRow[] = [
  {
    label: '格式化字符串',
    path: 'options.formatter',
    editor: select([['', '无'], ['custome', '自定义枚举'], ...dateFormats, ...timeFormats, ...numberFormats]),
    when: notEmptyText('field'),
  },
  {
    label: '枚举格式定义',
    path: 'options.enumarr',
    editor: list({
      head: {},
      inputs: [
        { path: 'code', placeholder: '值' },
        { path: 'name', placeholder: '名称' },
      ],
      add: { text: '添加项目', entry: () => ({ code: '', name: '' }) },
    }),
    when: is('options.formatter', 'custome'),
  },
  {
    label: '显示文本',
    path: 'options.displaytext',
    editor: area(5),
    placeholder: '可用html {v}代表绑定值',
    note: '支持表达式定义，可通过formdata访问form窗体变量 比如 单据编号:{{formdata.code}}',
  },
]

/**
 * The switch does more than change the look: in members.ts it also decides whether displaytext or
 * the default value is tried first.
 */
const link: readonly PanelRow[] = [
  { label: '显示为超链接', path: 'options.blink', editor: onOff() },
  {
    label: '超链接显示类型',
    path: 'options.csstype',
    editor: buttons(...buttonKinds),
    when: on('options.blink'),
  },
]

/**
 * These three write to the top level of the config, not into options; the preview below replaces
 * fontcolor at that same level.
 */
const fontSize: PanelRow = { label: '字体大小', path: 'fontsize', placeholder: '默认14px' }
const fontWeight: PanelRow = { label: '字体粗细', path: 'fontweight', editor: number() }
const fontColour: PanelRow = { label: '字体颜色', path: 'fontcolor', editor: colour() }

/**
 * Screens use {value} as the placeholder where forms use {v}: with the format {value}%, a value of
 * 35 reads 35%. The content row is hidden while isbind is on, because screenText then takes the
 * value from data instead.
 */
const screenRows: readonly PanelRow[] = [
  { label: '宽度', path: 'width' },
  position,
  ...binding(contentField),
  { label: '格式化', path: 'formatter', note: '{value}代表值，如 {value}%' },
  {
    label: '对齐方式',
    path: 'textalign',
    editor: buttons(['left', '居左'], ['center', '居中'], ['right', '居右']),
  },
  { label: '内容', path: 'text', editor: area(), when: off('isbind') },
  ...placing({ weight: true }),
]

/**
 * Neither isbind nor isbindparent is set here, so a new screen label shows its text setting until
 * it is bound.
 */
const screenDefaults = {
  title: '文本',
  text: '文本内容',
  fontcolor: '#fff',
  width: '100%',
  position: 'relative',
  left: '',
  top: '',
  right: '',
  fontsize: '',
  colors: 'green,skyblue,orange',
}

/** A text, without the record that would fill it. One that is empty has its title, so that it can be found. */
const preview = sampled(Label, (item: LabelItem) => {
  // A bound label has no record on the canvas, so general words for a data binding stand in for
  // the value. Being a function, it reads the config anew on each call and follows edits in the
  // panel.
  const text = () => (item.config.field ? getLang('数据绑定') : item.ownText)
  // Text of nothing but spaces counts as empty, since it would be just as hard to find on the
  // canvas.
  const isEmpty = () => !text().trim()
  return {
    get ownText() {
      return isEmpty() ? getLang(item.config.title ?? '') : text()
    },
    // Clearing field in the copy makes the label one that stands for no field, so it shows the
    // ownText above. That text still comes from the real item, so emptying displaytext here does
    // not lose it. The spreads keep the stored design unchanged, and a title standing in for empty
    // text is drawn in a faint colour.
    get config() {
      const { fontcolor, options } = item.config
      const colour = isEmpty() ? 'var(--text-faint)' : fontcolor
      return { ...item.config, field: '', fontcolor: colour, options: { ...options, displaytext: '' } }
    },
  }
})

/**
 * The portal passes no rows for a default value, in keeping with portal.ts, where ownText reads
 * displaytext alone. On screens the click event has no condition, because a screen label has no
 * link switch.
 */
export const label = defineDesign({
  type: 'label',
  defaults,
  variants: {
    ...portalInput(
      defaults,
      { labelfontsize: '14', defaultValue: 'This is a text', locked: false, customClass: '' },
      { textalign: 'left' },
    ),
    screen: { defaults: screenDefaults, preview: { frame: 'grid', raised: true } },
  },
  preview: { still: true, component: preview },
  rows: {
    form: inputRows('form', {
      ...noBox,
      title: [],
      naming: [mobileHidden, fixedName],
      states: labelStates,
      binding: [formField],
      content: [
        position,
        ...distances,
        alignment,
        ...shownText,
        { label: '超长截取', path: 'autocut', editor: onOff() },
        ...link,
        fontSize,
        fontWeight,
        fontColour,
      ],
    }),
    portal: inputRows('portal', {
      ...noBox,
      title: [],
      states: labelStates,
      binding: [pageField],
      defaultValue: [],
      content: [...link, alignment, ...shownText, fontColour, fontWeight, fontSize],
    }),
    screen: screenRows,
  },
  events: {
    form: [clickEvent],
    portal: [clickEvent],
    screen: [{ key: 'clickevent', label: '点击事件', title: '点击点击,参数:config' }],
  },
})

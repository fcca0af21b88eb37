/*
 * Describes the step bar to the designer, with a preview that draws the real component. Steps come
 * either from a data set or from a list in the design, and `isRemote` decides which of the two
 * sets of rows is offered. Portal pages pick most of their rows from those of forms by path, so a
 * path changed in the one list has to be changed in the other.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { copiedField, fixedName, nameRow, rowsAt } from '@/components/designer/panel/common-rows'
import { not, on, onlyWhen } from '@/components/designer/panel/conditions'
import { buttons, dataSet, list, onOff, type PanelRow } from '@/components/designer/panel/rows'
import { sampled } from '../../design/preview'
import { optionsOf } from '../../item/item'
import { stepMembers, type StepItem } from './members'
import Steps from './Steps.vue'

const isRemote = on('options.bremote')

/**
 * The direction is hidden while the simple look is on.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  { label: '标题', path: 'title' },
  { label: '高度', path: 'height' },
  { label: '简洁风格', path: 'options.simple', editor: onOff() },
  {
    label: '显示方向',
    path: 'options.direction',
    editor: buttons(['vertical', '竖向'], ['horizontal', '横向']),
    when: not(on('options.simple')),
  },
  copiedField,
  { label: '远程数据源', path: 'options.bremote', editor: onOff() },
  ...onlyWhen(isRemote, [
    { label: '数据源', path: 'options.datasource', editor: dataSet(['ajax', 'userdef']) },
    { label: '标题字段', path: 'options.titlefield' },
    { label: '描述字段', path: 'options.desfield' },
  ]),
  {
    label: '显示步骤',
    path: 'options.options',
    editor: list({
      inputs: [{ path: 'title' }, { path: 'description' }],
      add: { text: '添加步骤', entry: () => ({ title: '步骤', description: '步骤描述' }) },
    }),
    when: not(isRemote),
  },
]

/**
 * The data source has a row of its own here, because forms limit the choice to two kinds of data
 * set and this one sets no limit.
 */
const portalRows: readonly PanelRow[] = [
  fixedName,
  ...rowsAt(rows, 'options.simple', 'options.direction'),
  { label: '绑定字段名', path: 'field', placeholder: '主数据集字段名' },
  { label: '默认值', path: 'options.defaultValue' },
  ...rowsAt(rows, 'options.bremote'),
  { label: '数据源', path: 'options.datasource', editor: dataSet(), when: isRemote },
  ...rowsAt(rows, 'options.titlefield', 'options.desfield', 'options.options'),
]

const look = {
  title: '步骤条',
  icon: 'icon iconfont qelu-common-guizeyinqing',
}

/**
 * Portal pages spread these and override two: the label colour, and the default step, which is 1
 * instead of 0.
 */
const options = {
  options: [{ title: '步骤1', description: '描述' }],
  labelcolor: '',
  labelfontsize: '14',
  defaultValue: 0,
  simple: false,
  direction: 'horizontal',
  titlefield: '',
  desfield: '',
}

/** The steps of the design, also where a data set will bring others. Without any a sample keeps the control in sight. */
const preview = sampled(Steps, (item: StepItem) => {
  // Turns the data set off, so that `stepMembers` reads the listed steps. The copies leave the
  // item's own config as it was, and building them at each read lets edits come through.
  const config = () => ({ ...item.config, options: { ...item.config.options, bremote: false } })
  // The new object inherits everything else from the item; just `config` is hidden behind the
  // getter.
  const design = stepMembers(Object.create(item, { config: { get: config } }) as StepItem)
  return {
    // A getter, so that the list is looked at anew whenever the preview is drawn.
    get steps() {
      return design.steps.length ? design.steps : [{ title: '步骤1', description: '' }]
    },
    // A blank value or a text that is no number ends up as 0, while "2" gives 2.
    get stepValue() {
      return Number(optionsOf(item.config).defaultValue) || 0
    },
  }
})

export const step = defineDesign({
  type: 'step',
  defaults: { ...look, field: '', textalign: 'left', options },
  preview: { still: true, component: preview },
  variants: {
    screen: { preview: { labelled: true } },
    portal: {
      defaults: {
        ...look,
        textalign: 'left',
        options: { ...options, labelcolor: '#606266', defaultValue: 1 },
      },
    },
  },
  rows: { form: rows, portal: portalRows },
  events: {
    form: [
      {
        key: 'clickevent',
        label: '节点点击事件',
        title: '节点点击,参数:index,item,成功返回true,阻止后续任务返回false',
      },
    ],
  },
})

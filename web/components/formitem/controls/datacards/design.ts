/*
 * Describes the widgets of portal pages that draw a card for each row of a data set. `cards`
 * builds each design from a type, names and its own rows, and adds the shared rows for source and
 * grid. The pieces it uses are exported too, for other widgets of the kind.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { fixedName } from '@/components/designer/panel/common-rows'
import { area, dataSet, number, onOff, type PanelRow } from '@/components/designer/panel/rows'

/** Texts in `options`, most of which name a column of the data set: their labels by their keys. */
export const optionTexts = (labels: Record<string, string>): PanelRow[] =>
  Object.entries(labels).map(([key, label]) => ({ label, path: `options.${key}` }))

const source: readonly PanelRow[] = [
  fixedName,
  { label: '数据源', path: 'options.datasource', editor: dataSet() },
]

/**
 * Kept apart from the grid rows because `cards` adds it only for widgets with a figure, while
 * `figureRows` has it in every case.
 */
const decimals: PanelRow = { label: '小数位数', path: 'options.decimals', editor: number() }
const grid: readonly PanelRow[] = [
  { label: '栅格数', path: 'options.span', editor: number({ min: 1, max: 24 }) },
  { label: '移动端栅格数', path: 'options.span1', editor: number({ min: 1, max: 24 }) },
]

/** What widgets with a card for each row begin with. */
export const cardRows: readonly PanelRow[] = [...source, ...grid]
/**
 * Order matters: the rows appear as listed, with decimals between source and grid.
 */
export const figureRows: readonly PanelRow[] = [...source, decimals, ...grid]
export const cardDefaults = { clickevent: '', disabled: false }
/**
 * A span of 8 out of 24 puts three cards side by side. These options go to each widget made by
 * `cards`, even one without a figure.
 */
export const cardOptions = { animation: true, decimals: 2, span: 8 }

/** Only figures have decimals, and count up to their value. */
const hasFigure = (rows: readonly PanelRow[]) => rows.some(({ label = '' }) => label.includes('值字段'))

/**
 * Own options are spread last and win over the shared ones. Whether the rows for animation and
 * decimals appear hangs on the labels: '数字值字段' contains '值字段' and brings them, '名称字段' does not.
 * Rewording such a label would make both rows vanish from the panel.
 */
const cards = (
  type: string,
  title: string,
  icon: string,
  rows: readonly PanelRow[],
  options: Record<string, string> = {},
) =>
  defineDesign({
    type,
    defaults: { type, title, icon, ...cardDefaults, options: { ...cardOptions, ...options } },
    preview: { frame: 'grid' },
    rows: {
      portal: [
        ...source,
        ...(hasFigure(rows)
          ? [{ label: '显示动画', path: 'options.animation', editor: onOff() }, decimals]
          : []),
        ...grid,
        ...rows,
      ],
    },
    events: { portal: [{ key: 'clickevent', label: '点击事件', title: '按钮点击,参数item' }] },
  })

/**
 * The keys are option names and must match those in the defaults of 'data-price', or a text area
 * would edit a style other than the preset one. Their order here is the order of the rows.
 */
const styles = {
  itemcss: '栏目样式',
  cardovercss: '栏目鼠标滑过样式',
  titlecss: '标题区域样式',
  numcss: '数字区域样式',
  numovercss: '数字区域鼠标滑过样式',
  listcss: '内容列表样式',
  listovercss: '内容列表鼠标滑过样式',
}

/**
 * The keys given to `optionTexts` become paths in `options`: `count` edits `options.count`. Stored
 * pages hold these names, so renaming one loses its setting. 'data-tabs' lists its options as
 * blanks, while 'data-price' starts with full styles and has rows beyond plain texts: a note on
 * its list field, and areas of five lines for the styles.
 */
export const dataCards = [
  cards(
    'data-tabs',
    '大图数据',
    'data_tabs',
    optionTexts({
      title: '标题字段',
      subtitle: '子标题字段',
      count: '数字值字段',
      allcount: '合计值字段',
      color: '背景色字段',
      key: '分类名(单字符)',
      text: '描述字段',
    }),
    { datasource: '', title: '', subtitle: '', count: '', allcount: '', color: '', text: '', key: '' },
  ),
  cards(
    'data-box',
    '小图数据',
    'data_box',
    optionTexts({
      title: '标题字段',
      count: '数字值字段',
      icon: '图标名称字段',
      color: '背景色字段',
      href: '超链接地址',
    }),
  ),
  cards(
    'data-img',
    '图片数据',
    'data_img',
    optionTexts({ name: '名称字段', src: '图片地址字段', text: '内容字段', href: '超链接地址字段' }),
  ),
  cards(
    'data-cardtext',
    '卡片数据',
    'data_cardtext',
    optionTexts({
      title: '标题字段',
      name: '名称字段',
      date: '日期字段',
      content: '内容字段',
      icon: '图标名称字段',
      color: '图标颜色字段',
      href: '超链接地址字段',
    }),
  ),
  cards(
    'data-display',
    '数字展示',
    'data_display',
    optionTexts({ title: '标题字段', count: '数字值字段', href: '超链接地址字段' }),
  ),
  cards(
    'data-icons',
    '图标数据',
    'data_icon',
    optionTexts({ title: '标题字段', count: '数字值字段', icon: '图标名称字段', href: '超链接地址' }),
  ),
  cards(
    'data-progress',
    '进度数据',
    'data_process',
    optionTexts({ title: '标题字段', count: '数字值字段', color: '进度条颜色字段', href: '超链接地址' }),
  ),
  cards(
    'data-rotate',
    'rotate数据',
    'data_rotate',
    optionTexts({ title: '标题字段', count: '数字值字段', color: '进度条颜色字段', icon: '图标名称字段' }),
  ),
  cards(
    'data-panel',
    'panel数据',
    'data_panel',
    optionTexts({ title: '标题字段', count: '数字值字段', color: '颜色字段', icon: '图标名称字段' }),
  ),
  cards(
    'data-price',
    'price数据',
    'data_price',
    [
      ...optionTexts({ title: '标题字段', price: '数字值字段', append: '值单位字段' }),
      { label: '内容字段', path: 'options.list', note: '(多行数据用<br/>隔开)' },
      ...optionTexts(styles).map((row) => ({ ...row, editor: area(5) })),
    ],
    {
      numcss:
        'position: relative; padding: 0; margin: 0 0 50px; background-color: #dbdee2; line-height: 80px; height: 80px; font-size: 42px; color: #6b6b6b;',
      numovercss: 'color: #fff; background-color: #00a680;',
      titlecss: 'height: 50px; line-height: 50px; font-size: 18px; color: #333;',
      cardovercss: 'border: 1px solid #00a680;',
      listcss: 'padding-bottom: 30px; color: #666; font-size: 14px;',
      listovercss: 'color: #00a680;',
      itemcss: 'margin: 0 20px; text-align: center; box-shadow: 2px 3px 15px #fff;',
    },
  ),
]

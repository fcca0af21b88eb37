/*
 * Describes how a card is set up in the designer for forms, portals and big screens. The form has
 * the fullest list of rows; the portal picks from it by path through `rowsAt` and rewords a few,
 * while the screen has a short list and defaults of its own. The conditions at the top decide
 * which rows and scripts are offered, according to the picture, the data binding and the toolbar
 * template. `defineDesign` joins all this with the previews.
 */
import { freeName } from '@common/control-names'
import { defineDesign } from '@/components/designer/core/control-design'
import {
  display,
  fixedName,
  mobileHidden,
  nameRow,
  rowsAt,
  titleRow,
} from '@/components/designer/panel/common-rows'
import { all, filled, is, not, on, onlyWhen } from '@/components/designer/panel/conditions'
import {
  area,
  buttons,
  colour,
  dataSet,
  list,
  number,
  onOff,
  select,
  type PanelRow,
  type EventRow,
  type Target,
} from '@/components/designer/panel/rows'
import { rowTemplate } from '@/components/designer/panel/row-template'
import CardPreview from './CardPreview.vue'
import { listAlone } from '../../design/preview'
import { screenCardStyle } from './screen-card-style'

const hasPicture = filled('bgimg')
const isInline = is('display', 'inline-block')
const isBound = on('databind')
/**
 * This splits the toolbar's settings in two: with a template only the template's row is offered,
 * without one the rows for the look of the buttons.
 */
const hasTemplate = on('istemplate')

/**
 * These become paths such as `zolva/img/icon/bar.png`. They are suggestions, as the editor also
 * takes free text.
 */
const pictures = [
  'bar.png',
  'bar1.png',
  'bar2.png',
  'bar3.png',
  'partbg1.png',
  'partbg2.png',
  'partbg3.png',
].map((name) => `zolva/img/icon/${name}`)

/**
 * The four rows for size and position need a picture. `bgsize` also needs the choice `custome`,
 * whose spelling must stay as it is, because `background` in the card's style compares with it to
 * decide between `bgsize` and `bgcover`.
 */
const pictureRows: readonly PanelRow[] = [
  {
    label: '背景图',
    path: 'bgimg',
    editor: select(pictures, { free: true, clearable: true }),
    placeholder: '请选择',
    note: '根目录相对路径',
  },
  ...onlyWhen(hasPicture, [
    {
      label: '背景图尺寸',
      path: 'bgcover',
      editor: buttons(['contain', '等比例拉伸'], ['cover', '填充'], ['auto', '自动'], ['custome', '自定义']),
    },
    {
      label: '自定义背景图尺寸',
      path: 'bgsize',
      placeholder: '100px 60px',
      note: '例如 100px 60px （宽100 高60,或者使用百分比）',
      when: is('bgcover', 'custome'),
    },
    {
      label: '背景图位置-横轴',
      path: 'bgposx',
      editor: buttons(['center', '居中'], ['left', '居左'], ['right', '居右']),
    },
    {
      label: '背景图位置-纵轴',
      path: 'bgposy',
      editor: buttons(['center', '居中'], ['top', '居上'], ['bottom', '居下']),
    },
  ]),
]

/**
 * All but the switch itself depend on the binding. The content template needs `istemplate` as
 * well, so in a form it is offered only when both switches are on.
 */
const boundRows: readonly PanelRow[] = [
  { label: '数据绑定', path: 'databind', editor: onOff() },
  {
    label: '数据源名称',
    path: 'datasource',
    // It has pages of its own.
    editor: dataSet(['datalist', 'vobody', 'refer', 'userdef', 'ajax'], {
      free: true,
      clearable: true,
      warning: undefined,
    }),
    when: isBound,
  },
  {
    label: '自定义内容显示模板',
    path: 'contenttemplate',
    editor: rowTemplate('contenttemplate'),
    when: all(isBound, hasTemplate),
  },
  { label: '标题字段', path: 'titlefield', when: isBound },
  { label: '单页记录数', path: 'pagesize', editor: number(), when: isBound },
  {
    label: '分页停靠方式',
    path: 'pagealign',
    editor: buttons(['flex-start', '居左'], ['center', '居中'], ['flex-end', '居右']),
    when: isBound,
  },
]

/**
 * A constant of its own, because the portal shows the same row under another label. The empty
 * value stands for no type; a link in the card's head then gets the accent colour.
 */
const buttonKind: PanelRow = {
  label: '工具栏按钮类型',
  path: 'btntype',
  editor: buttons(['', '无'], 'primary', 'success', 'warning', 'danger', 'info'),
  when: not(hasTemplate),
}

/** The card's script tells its buttons apart by their names. */
const newButton = (buttons: readonly Target[]): Target => ({
  name: freeName('btn_', new Set(buttons.map(({ name }) => name))),
  label: '按钮',
})
/**
 * Both lists of buttons edit just these two. The `visible` that a form's new button starts with
 * has no input here.
 */
const buttonInputs: readonly PanelRow[] = [{ path: 'name' }, { path: 'label' }]

/**
 * The condition travels with the row, so a row that the portal picks from here also reacts to
 * `istemplate`.
 */
const toolRows: readonly PanelRow[] = [
  { label: '自定义工具栏内容', path: 'istemplate', editor: onOff() },
  {
    label: '工具栏显示模板',
    path: 'usertemplate',
    editor: rowTemplate('usertemplate'),
    when: hasTemplate,
  },
  {
    label: '工具栏按钮类型',
    path: 'btnshap',
    editor: buttons(['button', '普通按钮'], ['link', '超链接按钮']),
    when: not(hasTemplate),
  },
  buttonKind,
  {
    label: '工具栏按钮样式',
    path: 'btnstyle',
    editor: area(),
    placeholder: '默认 float: right; padding: 5px 9px;margin-right:2px',
    when: not(hasTemplate),
  },
  { label: '按钮简洁风格', path: 'btnplain', editor: onOff(), when: not(hasTemplate) },
]

/**
 * `cardmargin` is offered under the same two conditions under which `cardStyle` applies it: an
 * inline card that is bound to data. In the last row, the parameter `buttons` holds the entries
 * that exist already and hides the imported editor of that name.
 */
const rows: readonly PanelRow[] = [
  mobileHidden,
  nameRow,
  titleRow,
  ...pictureRows,
  { label: '卡片样式', path: 'cardstyle', editor: area(), placeholder: 'border: 1px solid #b9c4dd' },
  { label: '标题区域样式', path: 'titleareastyle', editor: area() },
  { label: '标题样式', path: 'titlestyle', editor: area() },
  { label: '显示标题下格线', path: 'titleline', editor: onOff() },
  { label: '内容样式', path: 'bodystyle', editor: area(), placeholder: 'padding:20px' },
  {
    label: '阴影类型',
    path: 'shadow',
    editor: buttons(['always', '始终'], ['hover', '鼠标滑过'], ['never', '不显示']),
  },
  display,
  { label: '宽度', path: 'cardwidth', placeholder: '例如:100px', when: all(isInline, isBound) },
  { label: '外边距', path: 'cardmargin', placeholder: '例如:100px', when: all(isInline, isBound) },
  ...boundRows,
  ...toolRows,
  { label: '可折叠', path: 'bcollapse', editor: onOff() },
  { label: '默认折叠', path: 'collapsed', editor: onOff(), when: on('bcollapse') },
  {
    path: 'btns',
    editor: list({
      inputs: buttonInputs,
      add: { text: '添加按钮', entry: (buttons) => ({ ...newButton(buttons), visible: true }) },
    }),
  },
]

/**
 * There is no `databind` row for a portal, so the rows that depend on it are left out, and the
 * content template is written anew without a condition. `titleareastyle` is repeated for its
 * different label, and a new button gets no `visible`.
 */
const portalRows: readonly PanelRow[] = [
  fixedName,
  titleRow,
  ...pictureRows,
  ...rowsAt(rows, 'cardstyle', 'titlestyle', 'titleline'),
  { label: '标题区样式', path: 'titleareastyle', editor: area() },
  ...rowsAt(rows, 'bodystyle', 'shadow'),
  { label: '自定义内容显示模板', path: 'contenttemplate', editor: rowTemplate('contenttemplate') },
  ...rowsAt(rows, 'istemplate', 'usertemplate', 'btnshap'),
  { ...buttonKind, label: '工具栏按钮样式' },
  ...rowsAt(rows, 'btnstyle', 'btnplain', 'bcollapse'),
  {
    path: 'btns',
    editor: list({ inputs: buttonInputs, add: { text: '添加按钮', entry: newButton } }),
  },
]

/**
 * Nothing is taken from the form here: the data source has no switch in front of it, and sizes are
 * plain text.
 */
const screenRows: readonly PanelRow[] = [
  { label: '背景色', path: 'bgcolor', editor: colour() },
  { label: '高度', path: 'height' },
  { label: '宽度', path: 'width' },
  { label: '元素内边距', path: 'innerpadding' },
  { label: '数据源', path: 'datasource', editor: dataSet() },
]

/**
 * The keys are those of `cardEvents`, where the last two scripts have the same condition: without
 * a binding there is no row to change or to draw.
 */
const events: readonly EventRow[] = [
  {
    key: 'clickevent',
    label: '按钮点击事件',
    title: '按钮点击,参数:btnname [按钮名称],itemdata [数据绑定容器内有效]',
  },
  {
    key: 'cardValueChanged',
    label: '卡片内值变更事件',
    title: '卡片内值变更,参数:field(字段名),value(值),row(当前行)',
    when: isBound,
  },
  {
    key: 'cardDataBind',
    label: '卡片绑定事件',
    title: '卡片绑定事件,参数:rowdata,config(元素配置项),通过config.visible设定隐藏显示',
    when: isBound,
  },
]

/**
 * Form and portal share these. The page size is added for the form alone, since the portal has no
 * row to set it.
 */
const defaults = {
  title: '卡片',
  icon: 'icon iconfont qelu-common-yinhangqia-xianxing',
  shadow: 'never',
  usercssname: 'zolva_vocard',
  cardstyle: 'margin:0px 8px 8px 8px',
  bodystyle: 'padding:10px',
  cols: [],
  options: {},
}

/**
 * Kept apart from the other defaults: a screen card has a fixed size and a font size, and no
 * styles as text.
 */
const screenDefaults = {
  title: '卡片',
  shadow: 'never',
  width: '100%',
  height: '60px',
  fontsize: 20,
  cols: [],
}

/** One card, also where the page has one for each row. What the page cuts off can still be reached here. */
const screenPreview = listAlone(({ config }) => ({
  style: { ...screenCardStyle(config), overflow: 'auto' },
}))

/**
 * The form's preview is drawn in a grid frame, while the screen names a component of its own that
 * shows one card.
 */
export const card = defineDesign({
  type: 'card',
  defaults: { ...defaults, pagesize: 50 },
  preview: { frame: 'grid', component: CardPreview },
  variants: {
    portal: { defaults },
    screen: { defaults: screenDefaults, preview: { component: screenPreview } },
  },
  rows: { form: rows, portal: portalRows, screen: screenRows },
  events: {
    form: events,
    portal: [
      {
        key: 'clickevent',
        label: '按钮点击事件',
        title: '按钮点击,参数:btnname,通过btnname获取按钮名称',
      },
    ],
  },
})

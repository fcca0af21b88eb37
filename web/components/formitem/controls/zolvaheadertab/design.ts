/*
 * Describes a row of tabs to the form designer and draws a preview that reacts to clicks. The
 * preview gives HeaderTab the tabs of the design, or samples where there are none, and never
 * writes the samples into the design. Once the control is selected, a click on a tab stores its
 * position in `defaultvalue`.
 */
import { toRaw } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import { defineDesign } from '@/components/designer/core/control-design'
import { useDesigner } from '@/components/designer/core/designer'
import { anyDataSet, nameRow } from '@/components/designer/panel/common-rows'
import { all, not, on } from '@/components/designer/panel/conditions'
import { colour, list, onOff, type PanelRow, type RowCondition } from '@/components/designer/panel/rows'
import { inLanguage } from '@/lib/translated-data'
import { getLang } from '@/lib/translation'
import { sampled } from '../../design/preview'
import HeaderTab from './HeaderTab.vue'

/**
 * The fields for icon and colour are of use only when the tabs come from a data set and also show
 * icons.
 */
const hasIcons = all(on('isbind'), on('showimg'))
/** Of an entry: the menu shows icons. */
const showsIcon: RowCondition = (_entry, { config }) => isOn(config.showimg)

const rows: readonly PanelRow[] = [
  nameRow,
  { label: '菜单高度', path: 'menuheight', placeholder: '默认45px' },
  { label: '显示图标', path: 'showimg', editor: onOff() },
  { label: '图标字体大小', path: 'iconsize', placeholder: '默认30px', when: on('showimg') },
  { label: '标题字体大小', path: 'titlefontsize', placeholder: '默认14px' },
  { label: '数据源绑定', path: 'isbind', editor: onOff() },
  { label: '数据源', path: 'datasource', editor: anyDataSet(), when: on('isbind') },
  { label: '标题字段', path: 'titlefield', when: on('isbind') },
  { label: '图标字段', path: 'iconfield', when: hasIcons },
  { label: '颜色字段', path: 'colorfield', when: hasIcons },
  {
    label: '菜单项',
    path: 'cols',
    editor: list({
      inputs: [
        { path: 'title', placeholder: '标题' },
        { path: 'icon', placeholder: '图标', when: showsIcon },
        { path: 'iconcolor', editor: colour(), when: showsIcon },
      ],
      add: { text: '添加新项', entry: () => ({ title: '', icon: '' }) },
    }),
    when: not(on('isbind')),
  },
]

const samples = ['关注AAA', '推荐推荐', '科技', '财经', '生活', '职场', '时尚', '汽车', '娱乐']

/** The tabs of the design, or samples. The one that is clicked is the first to be current in the form. */
const preview = sampled(HeaderTab, (item) => {
  const designer = useDesigner()
  const titles = inLanguage(samples)
  // A bound menu gets four tabs with the same placeholder title, whatever `cols` holds. Otherwise
  // its own tabs are used, and an empty or missing `cols` gives all nine samples.
  function tabs(): ControlDescriptor[] {
    const { isbind, cols } = item.config
    if (isbind) return titles.slice(0, 4).map(() => ({ title: getLang('绑定') }))
    return cols?.length ? cols : titles.map((title) => ({ title }))
  }
  return {
    // As a getter this is worked out at each read, so later edits of the settings are seen.
    // `isbind` is turned off in the copy alone, since the tabs are already in `cols`.
    get config() {
      return { ...item.config, isbind: false, cols: tabs() }
    },
    // Both sides of the comparison are unwrapped with toRaw, because a reactive proxy is never
    // identical to the object behind it.
    item_click(_entry: object, position: number) {
      const { config } = item
      // The click that selects does no more.
      if (toRaw(designer.selected) !== toRaw(config)) return
      // A missing or non-numeric default counts as 0, so clicking the first tab then changes
      // nothing. With 2 stored, a click at position 2 stops here and one at position 0 stores 0.
      if ((Number(config.defaultvalue) || 0) === position) return
      config.defaultvalue = position
      designer.touch()
    },
  }
})

export const zolvaheadertab = defineDesign({
  type: 'zolvaheadertab',
  defaults: {
    title: 'Tab导航',
    icon: 'icon iconfont qelu-common-liebiao',
    options: {},
    defaultValue: '',
    cols: [],
  },
  preview: { component: preview },
  rows: { form: rows },
  events: { form: [{ key: 'clickevent', label: '节点点击事件', title: '点击事件,参数:data' }] },
})

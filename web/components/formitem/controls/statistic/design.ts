/*
 * Builds the designs of card widgets for portal pages. `rowCards` puts the common rows before
 * those of the widget, adds the click event and sets `span1` to 24 over the shared options. The
 * statistic is made with it from a title row, the font rows and the icon rows.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { colour, type PanelRow } from '@/components/designer/panel/rows'
import { cardDefaults, cardOptions, cardRows, figureRows, optionTexts } from '../datacards/design'

/** A widget whose cards run the events of `events.ts`. */
export const rowCards = (
  type: string,
  title: string,
  icon: string,
  rows: readonly PanelRow[],
  hasFigure = true,
) =>
  defineDesign({
    type,
    defaults: { type, title, icon, ...cardDefaults, options: { ...cardOptions, span1: 24 } },
    preview: { frame: 'grid' },
    rows: { portal: [...(hasFigure ? figureRows : cardRows), ...rows] },
    events: { portal: [{ key: 'clickevent', label: '节点点击事件', title: '点击事件,参数:data' }] },
  })

/** The fonts of a card's title and number. */
export const fontRows: readonly PanelRow[] = [
  ...optionTexts({ number: '*数字值字段', titlefontsize: '标题字体大小' }),
  { label: '标题字体颜色', path: 'options.titlefontcolor', editor: colour() },
  ...optionTexts({ numfontsize: '数字字体大小' }),
  { label: '数字字体颜色', path: 'options.numfontcolor', editor: colour() },
]

/**
 * The last argument is left out, so the figure rows come first and the rows below follow them.
 */
export const statistic = rowCards('statistic', '统计数据', 'data_text', [
  ...optionTexts({ title: '*标题字段' }),
  ...fontRows,
  ...optionTexts({ iconfield: '图标名称字段' }),
  { label: '图标颜色', path: 'options.iconcolor', editor: colour() },
])

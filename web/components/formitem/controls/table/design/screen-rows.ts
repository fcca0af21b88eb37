import { rowsAt, titleRow } from '@/components/designer/panel/common-rows'
import { buttons, list, onByDefault, select, type PanelRow } from '@/components/designer/panel/rows'
import { linkTo, shownByDefault } from './column-lists'
import { openTableColumnWin } from './columns'
import { gridRows } from './grid-rows'
import { headButtonList } from './head-buttons'
import { screenColumns } from './screen-columns'

const columns = list({
  link: linkTo(screenColumns),
  inputs: [{ label: '显示', path: 'visible', editor: shownByDefault }],
  add: { text: '添加新列', run: (_table, panel) => openTableColumnWin(panel, screenColumns) },
})

/** The settings of a table on a big screen. */
export const screenTableRows: readonly PanelRow[] = [
  titleRow,
  {
    label: '数据源',
    path: 'datasource',
    editor: select(
      (_table, { datasource }) =>
        datasource
          .filter(({ type }) => !['vohead', 'vobody', 'filter'].includes(type))
          .map(({ sourcecode, title }) => [sourcecode, `${title}(${sourcecode})`]),
      { free: true, clearable: true },
    ),
  },
  { label: '高度', path: 'height' },
  { label: '显示列', path: 'cols', editor: columns },
  { label: '功能按钮', path: 'btns', editor: list(headButtonList) },
  ...rowsAt(gridRows(screenColumns), 'stripe', 'border', 'showheader', 'highlightrow'),
  { label: '显示合计行', path: 'showsummary', editor: onByDefault() },
  { label: '显示尺寸', path: 'size', editor: buttons(['medium', '大'], ['small', '中'], ['mini', '小']) },
]

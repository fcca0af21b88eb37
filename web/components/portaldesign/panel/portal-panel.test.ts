// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { eventsOf, panelRows } from '@/components/controlset/panel-kind'
import type { Panel } from '@/components/designer/panel/panel'
import type { Target } from '@/components/designer/panel/rows'
import { portalPanel } from './portal-panel'

/**
 * Labels of the rows that a selection shows: a row without a condition always counts. The panel
 * handed to the conditions is an empty object, so one that reads from it finds undefined.
 */
const shown = <Row extends { label?: string; when?(target: Target, panel: Panel): boolean }>(
  rows: readonly Row[],
  selected: Target,
) => rows.filter(({ when }) => !when || when(selected, {} as Panel)).map(({ label }) => label)

const common = ['css名称', '是否显示']
const place = ['行内显示方式', '外边距(Margin)', '内边距(padding)']
const title = ['名称', '标题', '标题颜色', '标题字体大小']
/**
 * The name of the bound field is not in this list, because it depends on the settings: the case
 * with multiple: 1 goes without it.
 */
const upload = [...title, '图片自动压缩', '限定文件类型', '多文件上传']
const size = ['图片宽度', '图片高度', '不可用']
const look = ['显示文本', '字体颜色', '字体粗细', '字体大小', '不可用', '必填']

test.each<[selected: Target, rows: string[]]>([
  [{ type: 'radio' }, [...title, '查询条件', '绑定字段名', ...place, '不可用', '锁定', '必填']],
  [{ type: 'upload' }, [...upload, '绑定字段名', ...place, ...size]],
  [{ type: 'upload', options: { multiple: 1 } }, [...upload, ...place, ...size]],
  [
    { type: 'label', field: 'a', options: { formatter: 'custome' } },
    ['名称', '绑定字段名', ...place, '显示为超链接', '水平排列方式']
      .concat('格式化字符串', '枚举格式定义')
      .concat(look),
  ],
  [
    { type: 'select', options: { bremote: true } },
    [...title, '查询条件', '绑定字段名', ...place, '宽度', '默认值', '远程数据源']
      .concat('数据源:', 'Label字段:', 'Value字段:', '占位字符', '允许多选')
      .concat('不可用', '只读', '锁定', '必填'),
  ],
  [{ type: 'nothing' }, []],
])('the panel shows for %j its own rows, in their order', (selected, rows) => {
  // The two common labels come before a type's own rows, and are all that is left for an unknown
  // type. toEqual compares the whole list, so a row in another place fails too.
  expect(shown(panelRows(selected, portalPanel), selected)).toEqual([...common, ...rows])
})

test('a widget that refreshes itself says how often', () => {
  const labels = (options: object) => {
    const chart = { type: 'chart-pie', options }
    // Skips the two common labels and takes the next two, so the refresh rows have to follow
    // directly.
    return shown(panelRows(chart, portalPanel), chart).slice(2, 4)
  }
  expect(labels({ autorefresh: 1 })).toEqual(['自动刷新', '刷新频率(秒)'])
  expect(labels({})).not.toContain('刷新频率(秒)')
})

test.each([
  [{ type: 'form' }, ['表头值变更事件', '窗体格式加载后事件']],
  [{ type: 'form', ispart: true }, ['部件格式加载后事件']],
  // Older settings are stored without a type.
  [{ ispart: true }, ['部件格式加载后事件']],
])('the scripts of %j are %j', (settings, labels) => {
  // One script key has two rows with opposite conditions on ispart. eventsOf returns both and
  // shown drops the one that does not apply.
  expect(shown(eventsOf(settings, portalPanel), settings)).toEqual(labels)
})

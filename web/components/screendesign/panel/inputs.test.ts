// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { Panel } from '@/components/designer/panel/panel'
import type { Target } from '@/components/designer/panel/rows'
import { findDesign } from '@/components/formitem/design'

/**
 * Keeps the rows whose condition accepts the selected widget and gives their labels in panel
 * order. A row without a condition stays, and a type without a screen design gives an empty list.
 * The panel is an empty object, so a condition that reads from it finds nothing there.
 */
const shown = (selected: Target & { type: string }) =>
  (findDesign(selected.type, 'screen')?.rows?.screen ?? [])
    .filter(({ when }) => !when || when(selected, {} as Panel))
    .map(({ label }) => label)

/**
 * The cases share the rows in these three lists, so each case spells out just what stands between
 * them.
 */
const first = ['标题', '标题颜色', '标题字体大小', '查询条件', '绑定字段名']
const place = ['行内显示方式', '外边距(Margin)', '内边距(padding)']
const last = ['锁定', '必填']

// The optional third list holds rows that come after the required mark, as the password row does
// for a text.
test.each<[selected: Target & { type: string }, between: string[], end?: string[]]>([
  [{ type: 'rate' }, ['不可用']],
  [{ type: 'slider' }, ['默认值', '不可用']],
  [{ type: 'checkbox' }, ['默认值', '不可用']],
  [{ type: 'date', field: '' }, ['宽度', '默认值', '占位字符', '不可用', '只读']],
  [
    { type: 'date', field: 'a' },
    ['宽度', '默认值', '显示类型', '格式化字符串', '占位字符', '不可用', '只读'],
  ],
  [
    { type: 'text', options: { multiline: true } },
    ['宽度', '默认值', '占位字符', '文本多行显示', '显示行数', '不可用', '只读'],
    ['密文显示'],
  ],
  [
    { type: 'radiogroup' },
    ['宽度', '项目显示为按钮', '远程数据源', '选择项目', '不可用', '只读', '子项行内显示'],
  ],
  [
    { type: 'select', options: { bremote: true } },
    ['宽度', '默认值', '远程数据源', '数据源:', 'Label字段:', 'Value字段:', '占位字符'].concat(
      '允许多选',
      '不可用',
      '只读',
    ),
  ],
  [
    { type: 'cascader' },
    ['宽度', '默认值', '数据源:', 'Label字段:', 'Value字段:', '子项集合名称:', '允许多选'].concat(
      '显示折叠',
      '面板显示',
      '占位字符',
      '不可用',
    ),
  ],
])('the panel shows the rows of %j in their order', (selected, between, end = []) => {
  // Comparing whole arrays checks the order too: a row that moves fails as a missing one does.
  expect(shown(selected)).toEqual([...first, ...place, ...between, ...last, ...end])
})

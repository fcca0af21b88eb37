// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { Panel } from '@/components/designer/panel/panel'
import type { Target } from '@/components/designer/panel/rows'
import { writeAt } from '@/components/designer/panel/write'
import { findDesign } from '../design'

const panel = { edit: writeAt } as Partial<Panel> as Panel
const rowsOf = (type: string) => findDesign(type)?.rows?.form ?? []
const labelsOf = (config: Target & { type: string }) =>
  rowsOf(config.type)
    .filter(({ when }) => !when || when(config, panel))
    .map(({ label }) => label)

const classRows = ['*分类编号', '附件排序字段']
const pictureRows = ['Base64存储', '图片限制大小']
const choiceRows = ['数据源:', '行数据源 [数据绑定容器内部可用]', '远程数据源']

test.each<[type: string, options: object, shown: string[], hidden: string[]]>([
  ['upload', { multiple: true }, classRows, ['绑定字段名', ...pictureRows]],
  ['upload', { multiple: false, base64: true }, ['绑定字段名', ...pictureRows], classRows],
  ['upload', { base64: true }, ['绑定字段名'], [...classRows, ...pictureRows]],
  ['select', {}, choiceRows.slice(1), choiceRows.slice(0, 1)],
  ['select', { bremote: true }, ['数据源:', '远程数据源'], [choiceRows[1] ?? '', '标记字段']],
  ['radiogroup', { browdata: true }, ['数据源字段:'], ['远程数据源', '数据源:']],
  ['radiogroup', { bremote: true, badgefield: 'n' }, ['标记显示类型'], ['标记字段']],
  ['refer', { opentype: 'ltr' }, ['弹窗方式', '侧边栏大小'], ['下拉显示模板', '窗口宽度']],
  ['refer', { opentype: 'ltr', droprefer: 1 }, ['下拉显示模板'], ['弹窗方式', '侧边栏大小']],
  ['label', {}, ['格式化字符串', '绑定字段名', '默认值', '必填'], ['标题', '宽度', '只读', '查询条件']],
  ['date', {}, ['默认值'], ['显示类型', '格式化字符串']],
  ['rate', {}, ['名称', '最大分值'], ['标题', '查询条件']],
])('a control of type %s with %j shows its own rows', (type, options, shown, hidden) => {
  const labels = labelsOf({ type, options })
  expect(labels).toEqual(expect.arrayContaining(shown))
  expect(labels.filter((label) => hidden.includes(label ?? ''))).toEqual([])
})

test.each([
  ['Y', { trueval: 'Y', falseval: '0', defaultValue: '' }],
  ['', { trueval: '', falseval: '', defaultValue: false }],
])('a switch that stores "%s" when it is on has a default that fits', (typed, expected) => {
  const config = { type: 'switch', options: { trueval: typed, falseval: '0', defaultValue: '0' } }
  const row = rowsOf('switch').find(({ path }) => path === 'options.trueval')
  row?.afterTyping?.(config, panel)
  expect(config.options).toEqual(expected)
})

test('an input that was made a filter by a slip has its field again when that is taken back', () => {
  const config: Target = { type: 'text', field: 'city' }
  const turn = () =>
    rowsOf('text')
      .find(({ path }) => path === 'isfilter')
      ?.afterEdit?.(config, panel)
  turn()
  expect(config.field).toBe('')
  config.field = 'city_list'
  turn()
  expect(config.field).toBe('city')
  turn()
  expect(config.field).toBe('city_list')
})

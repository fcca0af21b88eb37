// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { pageRenderers } from '@/components/portaldesign/show/page-renderers'
import { createDesigner } from './create-designer'
import { formDesigner } from './kind'
import { unsetSourcesText } from './unset-sources'

test.each([
  [formDesigner, '图片、类型、地区、空表、等级'],
  // Choices of pages are told with their other settings.
  [{ ...formDesigner, name: 'portal' as const, renderers: pageRenderers }, '图片、地区、公告、空表、等级'],
])('controls that are to show a data set, and have none', (kind, titles) => {
  // Without an argument the switch is on and no data set is named; `remote('products')` names one,
  // so 商品 is not expected.
  const remote = (datasource = '') => ({ bremote: true, datasource })
  // Both cells of the last grid share these settings and differ in `editable`, which is why 等级 is
  // told and 只读 is not.
  const cell = { edittype: 'select', options: { options: remote() } }
  const designer = createDesigner(kind, 'f')
  designer.controls.list = [
    { type: 'image', title: '图片', options: remote() },
    { type: 'select', title: '类型', options: remote() },
    { type: 'cascader', title: '地区' },
    { type: 'marquee', title: '公告', fromdatasource: true },
    { type: 'image', title: '商品', options: remote('products') },
    { type: 'image', title: '标志', options: { bremote: false } },
    { type: 'calendar', title: '日历' },
    { type: 'table', title: '空表', name: 'empty', cols: [] },
    { type: 'table', title: '结果', name: 'found', cols: [] },
    { type: 'button', clickevent: 'this.form.tbrefs.found.setRows(rows)' },
    {
      ...{ type: 'table', title: '明细', datasource: 'lines' },
      cols: [
        { ...cell, title: '等级', editable: true },
        { ...cell, title: '只读' },
      ],
    },
  ]
  // Cells come after all controls, so 等级 is last. 结果 is as empty as 空表, but the button's script
  // names its grid `found`. 标志 has its switch off, and 日历 asks for nothing.
  expect(unsetSourcesText(designer)).toBe(`${titles} 没有选择数据源，不会有数据`)
})

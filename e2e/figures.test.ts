// @vitest-environment happy-dom
// @vitest-environment-options { "settings": { "fetch": { "disableSameOriginPolicy": true } } }
import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { parseRecord } from '@common/record-text'
import type { DataModelEntry } from '@common/wire/data-model'
import { addControl } from '@/components/designer/controlitem/add'
import { createDesigner } from '@/components/designer/core/create-designer'
import { catalogues } from './catalogue/designers'
import { serveDesign } from './own-design'
import { prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

test('x', async () => {
  const datasets = [
    { kind: 'datalist', code: 'orders', list: 'order_list' },
    { kind: 'datalist', code: 'customers', list: 'customer_list' },
    { kind: 'userdef', code: 'cities', sql: ['select ccity, count(*) as orders, round(sum(itotal), 2) as total, count(*) over () as zolva_totalcount from vo_order group by 1 order by 1'] },
  ]
  const form = { title: '走查', kind: 'data', datasets, design: { form: {}, list: [] } }
  await server.stop()
  execFileSync(process.execPath, ['--import', 'tsx', 'e2e/catalogue/store-form.ts', server.file('platform.db'), 'walk', JSON.stringify(form)])
  await server.start()
  const page = await openAs('sheji', '/welcome')
  const asked = page.waitForResponse(/design_datamodel/)
  await page.goto(server.page('/pdesign?formid=walk'))
  const { result } = (await (await asked).json()) as { result: string }
  const { list } = parseRecord<{ list: DataModelEntry[] }>(result)
  const designer = createDesigner(catalogues.portal.kind, 'walk')
  designer.setDataList(list)
  for (const { list: tables } of list) for (const field of (tables[1]?.fields ?? []).slice(0,14)) { designer.doSelect(null); addControl(designer, field) }
  for (const { list: tables } of list) for (const field of tables[0]?.fields ?? []) { designer.doSelect(null); addControl(designer, field) }
  const table = catalogues.portal.palette.groups.flatMap(({ entries }) => typeof entries === 'function' ? [] : [...entries]).find(({ type }) => type === 'table')
  designer.doSelect(null)
  addControl(designer, { ...table, datasource: 'cities', pagesize: 5, cols: [{ field: 'ccity', label: '城市', visible: true, coltype: '' }, { field: 'total', label: '金额', visible: true, coltype: '', width: 100, viewtype: 'number', autosum: 1, sortable: 1 }] })
  console.log(designer.controls.list.map(({ type, name, datasource }) => [type, name, datasource].join()))
  await serveDesign(page, designer.controls as never)
  await page.setViewportSize({ width: 1400, height: 3600 })
  page.on('response', async (r) => { if (/getdesignmodel|formdata/.test(r.url())) console.log(r.url(), (await r.text()).slice(0, 300)) })
  await page.goto('about:blank')
  await page.goto(server.page('/pshow?formid=walk'))
  await page.waitForTimeout(5000)
  await page.screenshot({ path: '/tmp/fig.png' })
  console.log(await page.evaluate('JSON.stringify(activehost.gridControls.map(({name,datasource,totalcount,pagecount})=>({name,datasource,totalcount,pagecount})))'))
  console.log(await page.evaluate('JSON.stringify(activehost.filterdata)'))
})

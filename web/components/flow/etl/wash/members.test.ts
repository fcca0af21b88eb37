/*
 * Drives the wash feature on a plain reactive page, without a component: a source node with two
 * fields is linked to a wash node without rules. The helpers call the page's methods in the order
 * of the dialog, from nodeClick and setWash to addRule, setwashItem and saveRuleset. Until
 * saveWash, the results stand in page.draft and page.washfields; after it they are read from
 * page.nodeData.
 */
import { expect, test } from 'vitest'
import { reactive } from 'vue'
import type { EtlMeta } from '@common/etl/process'
import { washruleitems } from '@common/etl/wash'
import { openNode } from '../../process/open-node'
import { nodeDraft } from '../node-draft'
import type { EtlPage } from '../page'
import { wash } from './members'

const fields = ['city', 'name'].map((fieldname) => ({ fieldname }))

function openWash() {
  const node = (id: string, meta: Partial<EtlMeta>) => ({ id, meta: { id, ...meta } as EtlMeta })
  const nodeList = [node('in', { name: 'tablein', fields }), node('wash', { name: 'wash', washitems: [] })]
  const prodata = { nodeList, linkList: [{ id: '', startId: 'in', endId: 'wash' }] }
  const page = reactive({ prodata, flow: { touch: () => undefined } }) as unknown as EtlPage
  // Each feature gets the reactive page itself, through which it reaches the methods and state of
  // the others once they are assigned.
  Object.assign(page, openNode()(page), nodeDraft(page), wash(page))
  page.nodeClick(page.prodata.nodeList[1]?.meta as EtlMeta)
  page.setWash()
  return page
}

const catalogue = washruleitems.flatMap(({ items }) => items)
function choose(page: EtlPage, name: string) {
  page.addRule()
  const rule = catalogue.find((item) => item.name === name)
  if (rule) page.setwashItem(rule)
}
function add(page: EtlPage, name: string) {
  choose(page, name)
  page.saveRuleset()
}
/**
 * Name and number run together: md5 with 10 reads "md510".
 */
const rulesOf = ({ washitems }: EtlMeta) =>
  washitems?.map(({ sortno, data }) => `${data.name}${sortno}`).join(' ')

test('an edited rule keeps its place, and the next one is added behind it', () => {
  const page = openWash()
  for (const name of ['md5', 'hash', 'replace']) add(page, name)
  const { settings } = page.draft
  const first = settings.washitems?.[0]
  // The copy in the form keeps its id, so the rule is replaced at index 0. Its number comes from
  // the count, 10 * (3 + 1) = 40, and the next rule gets 40 too, as there are still three.
  if (first) page.setwashItem(first.data)
  page.saveRuleset()
  expect(rulesOf(settings)).toBe('md540 hash20 replace30')
  add(page, 'addstr')
  expect(rulesOf(settings)).toBe('md540 hash20 replace30 addstr40')
})

test('rules and order numbers stay by "确 定" alone', () => {
  const page = openWash()
  add(page, 'coltocols_split')
  page.washVisible = false
  expect([rulesOf(page.nodeData), page.nodeData.fields]).toEqual(['', undefined])

  page.setWash()
  // These typed numbers survive the next rule because followRules puts page.washfields before the
  // stored fields1.
  page.washfields.forEach((field) => (field.sortno = 7))
  add(page, 'coltocols_split')
  page.saveWash()
  expect(page.nodeData.fields?.map(({ fieldname, sortno }) => `${fieldname}${sortno}`)).toEqual([
    'city7',
    'name7',
    '_col110',
    '_col210',
  ])
  expect(rulesOf(page.nodeData)).toBe('coltocols_split10')
})

test('a chosen field counts without being added, and new fields get names that are free', () => {
  const page = openWash()
  choose(page, 'coldelete')
  // Chosen only: saveRuleset itself calls addDelFields for rules with cols.
  page.washitemdata.fieldname = 'city'
  page.saveRuleset()
  add(page, 'coltocols_split')
  add(page, 'coltocols_char')
  expect(page.washfields.map(({ fieldname }) => fieldname)).toEqual([
    'name',
    '_col1',
    '_col2',
    '_col3',
    '_col4',
  ])
})

test('a rule has the script of its own fields, each listed once', () => {
  const page = openWash()
  choose(page, 'cusvalue')
  // Nothing is chosen yet, so this adds no entry.
  page.addDelFields()
  for (const fieldname of ['city', 'city', 'name']) {
    page.washitemdata.fieldname = fieldname
    page.addDelFields()
  }
  // Only "city" has a script, so it becomes the script of the whole rule.
  Object.assign(page.washitemdata.cols?.[0] ?? {}, { defscript: 'value.trim()' })
  page.saveRuleset()
  add(page, 'md5')
  const [own, other] = page.draft.settings.washitems ?? []
  expect(own?.data.cols?.map(({ fieldname }) => fieldname)).toEqual(['city', 'name'])
  expect([own?.data.defscript, other?.data.defscript]).toEqual(['value.trim()', ''])
})

import { formDropRules, type DropRule, type DropRules } from '@/components/designer/core/drop'

const { btngroup, container, page: formPage, view } = formDropRules

const intoColumn: DropRule = {
  rekeys: /chart-/,
  keysEntriesOf: ['table'],
  clearsSpacing: true,
}

/** The rules of portal pages, which turn nothing away. */
export const pageDropRules: DropRules = {
  page: { rekeysMoved: true, keysEntriesOf: [] },
  layout: intoColumn,
  tabpanel: intoColumn,
  collapse: intoColumn,
  card: { keysEntriesOf: [] },
  btngroup,
}

const refuses = { type: 'container', warning: '此处不允许拖放页面容器' }

const intoPartColumn: DropRule = {
  refuses,
  keysEntriesOf: ['table'],
  clearsSpacing: true,
}
const intoBlock: DropRule = { ...(view as DropRule), refuses }

/** The rules of portal parts: page containers stand at the top and in other containers alone. */
export const partDropRules: DropRules = {
  page: formPage,
  container,
  layout: intoPartColumn,
  tabpanel: intoPartColumn,
  collapse: intoPartColumn,
  card: intoBlock,
  view: intoBlock,
  btngroup,
}

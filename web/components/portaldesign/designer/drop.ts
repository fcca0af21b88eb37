import { formDropRules, type DropRule, type DropRules } from '@/components/designer/core/drop'

const { btngroup, container, page: formPage, view } = formDropRules

const intoColumn: DropRule = {
  rekeys: /chart-/,
  keysEntriesOf: ['table'],
  naming: { fresh: 'missing', moved: 'never' },
  clearsSpacing: true,
}

/** The rules of portal pages, which turn nothing away. */
export const pageDropRules: DropRules = {
  page: {
    rekeysMoved: true,
    keysEntriesOf: [],
    naming: { fresh: 'never', moved: 'never' },
    // A script hands a placed part new parameters by its name, which nobody can enter later.
    names: /^portalpart$/,
    selects: ({ type = '' }) => (['layout', 'container'].includes(type) ? 'control' : 'same'),
  },
  layout: intoColumn,
  tabpanel: intoColumn,
  collapse: intoColumn,
  card: {
    keysEntriesOf: [],
    naming: { fresh: 'missing', moved: 'never' },
    selects: (_, isFresh) => (isFresh ? 'holder' : 'same'),
  },
  btngroup,
}

const refuses = { type: 'container', warning: '此处不允许拖放页面容器' }

const intoPartColumn: DropRule = {
  refuses,
  keysEntriesOf: ['table'],
  naming: { fresh: 'missing', moved: 'missing' },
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

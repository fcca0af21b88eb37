/*
 * Lists designs of many kinds as one table and begins new ones. `designs` unites the tables in
 * which they are stored, `designsWith` narrows that to a search, and `listDesigns` asks the result
 * twice, for the counts and for one page of rows. A new design takes another path: its kind picks
 * an entry of `beginners`, which stores it through `addShared` or `madeOnce`, so that a repeated
 * try does not make it twice.
 */
import {
  designKinds,
  designPageSize,
  type DesignKind,
  type DesignOrder,
  type DesignPage,
  type ListedDesign,
} from '../../common/designs'
import { say } from '../../common/sentence'
import { companyFiles } from '../../common/wire/stamp'
import { companyOf, findModel } from '../company/company'
import { fitting, holding } from '../company/patterns'
import type { Sql } from '../core/database'
import { count } from '../core/fields'
import { madeOnce, making } from '../core/made-once'
import { flag, operation, refuse, required, text, type CallContext, type ValuesOf } from '../core/operation'
import { mayUse } from '../core/rights'
import { addShared, type SharedRow } from '../core/stamps'
import { namePart } from '../forms/portal-parts'
import { byLetters } from '../lists/page-order'

/** Wherever designs are stored. It takes the data models whose records are approved, and whether to list main frames. */
const designs = `designs (kind, code, title, state, saver, saved) as (
  select kind, id, title, iif(suspended, 'suspended', ''), saver, saved from forms
  union all
  select 'component', id, title, '', saver, saved from user_components
  union all
  select 'approval', model.value ->> 'code', model.value ->> 'title',
    case when draft.graph <> '' then 'saved' when published is null then 'undrawn' else 'published' end,
    coalesce(saver, ''), max(coalesce(saved, ''), coalesce(published, ''))
  from json_each(?) model
    left join flow_drafts draft on draft.model = model.value ->> 'code'
    left join (select model, max(published) as published from flows group by model) latest
      on latest.model = model.value ->> 'code'
  union all
  select kind, code, name,
    case when graph = '' then 'undrawn'
      when graph = published_graph and parameters = published_parameters then 'published' else 'saved' end,
    iif(header_saved > saved, header_saver, saver), max(header_saved, saved)
  from processing_flows
  union all
  select kind, code, title, iif(graph = '', 'undrawn', ''), saver, saved from flow_maps
  union all
  select 'frame', key, coalesce(config ->> 'title', ''), '', saver, saved from main_frames where ?
)`

/** The designs that hold a text in their names or codes, as the table `found`. */
function designsWith(search: string, models: string, isAdmin: boolean): Sql {
  // The placeholders are filled by position: first the two of `designs`, then those of the title,
  // then those of the code. Whoever changes the order in the text must change `values` with it.
  const [title, code] = [fitting('title', holding(search)), fitting('code', holding(search))]
  return {
    text: `with ${designs}, found as (
      select kind, code, title, state,
        coalesce((select name from people where code = saver), iif(saver = '${companyFiles}', saver, '')) as saver, saved
      from designs where ${title.text} or ${code.text}
    )`,
    values: [models, Number(isAdmin), ...title.values, ...code.values],
  }
}

/**
 * `satisfies` makes the compiler refuse a name that is no `DesignOrder`, while the type stays wide
 * enough for `includes` to take the text that was sent.
 */
const orders: readonly string[] = ['title', 'code', 'saver', 'saved'] satisfies DesignOrder[]

interface Question {
  search: string
  kind: string
  order: string
  descending: boolean
  page: number
}

async function listDesigns(
  { db, user }: Pick<CallContext, 'db' | 'user'>,
  { search, kind, order, descending, page }: Question,
): Promise<DesignPage> {
  // The name of the column becomes part of the SQL text and cannot be bound as a value, so names
  // outside `orders` must stop here.
  if (!orders.includes(order)) refuse('排序方式无效')
  // Models without a flow have no approval to draw and get no row of that kind.
  const approved = [...companyOf(db).models.values()].filter(({ flow }) => flow)
  // The models live in memory and not in a table. As one JSON text they can be bound to a single
  // placeholder and read by `json_each`.
  const models = JSON.stringify(approved.map(({ code, title }) => ({ code, title })))
  const isAdmin = mayUse(user, 'admin')
  const found = designsWith(search, models, isAdmin)
  // The counts leave `kind` aside, so they still cover the other kinds when the rows are narrowed
  // to one.
  const counts = db.all<{ kind: DesignKind; designs: number }>(
    `${found.text} select kind, count(*) as designs from found group by kind`,
    ...found.values,
  )
  // An empty `kind` lets every kind through. The operation raises `page` to at least 1, so the
  // offset cannot be negative: page 1 skips nothing and page 3 skips two page sizes. Title, code
  // and kind settle ties, without which rows could move between pages.
  const rows = await db.queries.read(user, {
    text: `${found.text} select found.*, coalesce(
         (select name from people join design_edits on person = people.code where form = found.code
            and found.kind in ('form', 'data', 'part', 'screen')), '') as holder
     from found where ? in ('', kind)
     order by ${byLetters(order, descending ? 'desc' : 'asc')}, title, code, kind limit ? offset ?`,
    values: [...found.values, kind, designPageSize, (page - 1) * designPageSize],
  })
  // A kind without a match is missing from `counts`; it does not appear there with 0.
  return {
    rows: rows as unknown as ListedDesign[],
    counts: Object.fromEntries(counts.map((entry) => [entry.kind, entry.designs])),
    isAdmin,
  }
}

interface NewDesign extends ValuesOf<typeof making> {
  code: string
  title: string
  model: string
}

type Beginner = (design: NewDesign, context: CallContext) => void

/**
 * The name belongs to the header of a flow, which has its own saver and time beside those of the
 * drawing. The prefix `header_` names these columns, so beginning a flow does not count as drawing
 * it.
 */
const processing =
  (kind: DesignKind): Beginner =>
  ({ code, title, ...tries }, context) =>
    addShared(
      { table: 'processing_flows', key: { kind, code }, part: 'header_' },
      { name: title },
      tries,
      context,
    )

/**
 * Maps and rules share this table, and the key holds no kind, so both draw on one set of codes.
 */
const flowMap = (code: string): SharedRow => ({ table: 'flow_maps', key: { code } })

/** Those that are stored before anybody has drawn them. */
const beginners: Partial<Record<DesignKind, Beginner>> = {
  // The key of a part is its code, which `madeOnce` gets back from the function that stores it.
  part: ({ code, title, ...tries }, context) =>
    madeOnce(tries, context, () => {
      namePart(context.db, code, title)
      return code
    }),
  process: processing('process'),
  task: processing('task'),
  map: ({ code, title, ...tries }, context) =>
    addShared(flowMap(code), { kind: 'map', title }, tries, context),
  rules({ code, title, model, ...tries }, context) {
    // Its result is not used. The call is there to stop at an unknown model before anything is
    // stored.
    findModel(context.db, model)
    addShared(flowMap(code), { kind: 'rules', title, model }, tries, context)
  },
  // The code is encoded because it ends up in an address: `a b` gives
  // `login?then=/main?key=a%20b`.
  frame: ({ code, title, ...tries }, context) =>
    addShared(
      { table: 'main_frames', key: { key: code } },
      { config: JSON.stringify({ title, loginurl: `login?then=/main?key=${encodeURIComponent(code)}` }) },
      tries,
      context,
    ),
}

export const designListOperations = [
  operation(
    'sysrun_getdesigns',
    {
      fields: { search: text, kind: text, order: required, descending: flag, page: count },
      right: 'designer',
    },
    ({ page, ...question }, context) => listDesigns(context, { ...question, page: Math.max(page ?? 1, 1) }),
  ),

  operation(
    'sysrun_newdesign',
    {
      fields: { kind: required, code: required, title: required, model: text, ...making },
      right: 'designer',
      changes: 'once',
    },
    ({ kind, ...design }, context) => {
      // Kinds without a beginner, such as `form`, are refused here.
      const begin = beginners[kind as DesignKind] ?? refuse(say`不能新建[${kind.slice(0, 100)}]`)
      // The operation asks for the right of a designer, which is too little for the kinds marked
      // `forAdmins`. This must come before `begin`, which stores at once.
      if (designKinds[kind as DesignKind].forAdmins && !mayUse(context.user, 'admin'))
        refuse('没有使用这项功能的权限')
      begin(design, context)
    },
  ),
]

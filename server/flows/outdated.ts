import { companyOf } from '../company/company'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { rememberedLookups } from '../core/lookups'
import { nodeName, type Flow } from './flow'
import { knownTo, missingAt, type Known, type Missing } from './missing'

interface FlowInUse {
  model: string
  graph: string
  /** 1: new records take it. */
  newest: number
  /** How many records are on their way by it. */
  running: number
}

/** What flows name and the company's files have no more, each in a line. */
export function outdatedFlows(db: Db): string[] {
  const { models } = companyOf(db)
  const lookups = rememberedLookups(db)
  /** One fault may stand in several versions of a flow. */
  const faults = new Map<string, Pick<FlowInUse, 'newest' | 'running'>>()
  for (const flow of flowsInUse(db)) {
    const model = models.get(flow.model)
    for (const fault of model?.flow ? faultsIn(flow, model, knownTo(db, model, lookups)) : []) {
      const { newest = 0, running = 0 } = faults.get(fault) ?? {}
      faults.set(fault, { newest: newest || flow.newest, running: running + flow.running })
    }
  }
  return Array.from(faults, ([fault, use]) => `${fault}: ${remedyFor(use)}`)
}

/** The flows that records take now, and those that some are still on: of one model, or of all. */
export const flowsInUse = (db: Db, model = ''): FlowInUse[] =>
  db.all<FlowInUse>(
    `with newest as (select max(id) as id from flows group by model),
       running as (select flow, count(*) as records from flow_runs where running = 1 group by flow)
     select model, graph, id in newest as newest, coalesce(records, 0) as running
     from flows left join running on flow = id
     where (id in newest or records > 0) and ? in ('', model) order by model, id desc`,
    model,
  )

function faultsIn({ graph }: FlowInUse, model: DataModel, known: Known): Set<string> {
  const faults = (JSON.parse(graph) as Flow).nodeList.flatMap((node) =>
    missingAt(node, model, known).map(
      (missing) =>
        `The approval flow of "${model.title}" names ${descriptionOf(missing, model)} at the node "${nodeName(node)}"`,
    ),
  )
  return new Set(faults)
}

function descriptionOf({ kind, name }: Missing, { code }: DataModel): string {
  if (kind === 'part') return `a code like "${name}", which there is none of,`
  if (kind === 'value') return `the value "${name}", which its field can't hold any more,`
  if (kind === 'unknown') return `the value "${name}", which none of those is that its field offers,`
  const file = {
    field: `models/${code}.json`,
    body: `models/${code}.json`,
    choice: `models/${code}.json`,
    person: 'company/people.json',
    position: 'company/people.json',
    role: 'company/people.json',
    department: 'company/departments.json',
    company: 'company/companies.json',
    component: 'the server',
  }[kind]
  return `the ${kind} "${name}", which ${file} has no more,`
}

const countOf = (records: number) => (records === 1 ? '1 record is' : `${records} records are`)

/** Records on their way keep their flow, whatever is published. */
function remedyFor({ newest, running }: Pick<FlowInUse, 'newest' | 'running'>): string {
  const resubmit = `${countOf(running)} on the way by it, to be returned and submitted again if one stops there`
  const publish = 'change it in the flow designer and publish it'
  if (!newest) return `no new record takes it, but ${resubmit}`
  return running ? `${publish}; ${resubmit}` : publish
}

import { randomUUID } from 'node:crypto'
import type { Row } from '../core/database'
import type { NodeResult } from './trial'

interface Trial {
  person: string
  version: string
  /** By the node's id on the canvas. */
  rows: Map<string, Row[]>
}

const mostTrials = 10
const mostTrialsPerPerson = 2

/** What was produced by the latest trials, the newest last. */
let trials: Trial[] = []

/** Keeps the rows for the person who tried the process, and gives the name under which they ask for them. */
export function keepTrial(person: string, results: readonly NodeResult[]): string {
  const version = randomUUID()
  const own = trials.filter((trial) => trial.person === person)
  const [oldest] = own.length >= mostTrialsPerPerson ? own : trials.length >= mostTrials ? trials : []
  trials = trials.filter((trial) => trial !== oldest)
  trials.push({ person, version, rows: new Map(results.map(({ node, rows }) => [node.id, rows])) })
  return version
}

export function trialRows(person: string, version: string, node: string): Row[] | undefined {
  const trial = trials.find((each) => each.person === person && each.version === version)
  return trial && (trial.rows.get(node) ?? [])
}

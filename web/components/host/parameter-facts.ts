import { toRaw } from 'vue'
import type { Row } from './host'

/** What a page or part knows of its parameters beside their values. */
interface ParameterFacts {
  /** Of a part: what they have of the address, and which of them a script has given. */
  ofPart?: { address: Row; byScript: Set<string> }
  /** What they and the filters of their names were set to when a query was asked last. */
  asked: Map<string, Asked>
}

interface Asked {
  parameter: unknown
  filter: unknown
  filterCounts: boolean
}

/** It lies in the parameters and goes on in a whole copy of them, but not in what a script makes of their values. */
const facts = Symbol('facts')

const known = (parameters: object) => (toRaw(parameters) as { [facts]?: ParameterFacts })[facts]

export function factsOf(parameters: object): ParameterFacts {
  const found = known(parameters) ?? { asked: new Map<string, Asked>() }
  Object.defineProperty(toRaw(parameters), facts, { configurable: true, value: found })
  return found
}

/** Whether some parameters are those of a host, or a whole copy of them. */
export const areOf = (datapara: object, parameters: object) => factsOf(datapara) === known(parameters)

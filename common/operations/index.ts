import { addressPart } from '../address-part'
import { accountOperations } from './accounts'
import { designingOperations } from './designing'
import { documentOperations } from './documents'
import { etlOperations } from './etl'
import { fileOperations } from './files'
import { flowMapOperations } from './flow-maps'
import { flowOperations } from './flows'
import { formOperations } from './forms'
import { frameOperations } from './frame'
import { importOperations } from './imports'
import { listOperations } from './lists'
import { mailOperations } from './mail'
import { otherOperations } from './others'
import { outsideOperations } from './outside'
import type { phoneOperations } from './phone'
import { recordDataOperations } from './record-data'
import type { HttpMethod, Params, Way } from './way'

export type { HttpMethod, Params }

const operations = {
  ...accountOperations,
  ...designingOperations,
  ...documentOperations,
  ...etlOperations,
  ...fileOperations,
  ...flowMapOperations,
  ...flowOperations,
  ...formOperations,
  ...frameOperations,
  ...importOperations,
  ...listOperations,
  ...mailOperations,
  ...otherOperations,
  ...outsideOperations,
  ...recordDataOperations,
}

type Operations = typeof operations & typeof phoneOperations
/** Those that have an address in every client. */
export type OperationName = keyof typeof operations
export type AnyOperationName = keyof Operations

type TypesOf<Name extends AnyOperationName> =
  Operations[Name] extends Way<infer Sends, infer Answer> ? [Sends, Answer] : never
/** What an operation takes. */
export type Sends<Name extends AnyOperationName> = TypesOf<Name>[0]
/** What is answered, refusals included. */
export type Answer<Name extends AnyOperationName> = TypesOf<Name>[1]

const table = new Map(Object.entries<Way>(operations))

export const operationNames: readonly string[] = [...table.keys()]

export interface OperationEntry {
  method: HttpMethod
  /** What follows the operation's address, from the parameter values as the caller gave them. */
  query: (params: Params) => string
}

export function findOperation(name: string): OperationEntry | undefined {
  const way = table.get(name)
  if (!way) return undefined
  const { method, calledBy = name, typeid, inAddress } = way
  const rest = typeid === false ? '' : '&typeid='
  return {
    method,
    query: (params) =>
      `?type=${calledBy}` +
      (inAddress?.map((part) => `&${part}=${addressPart(params[part])}`).join('') ?? rest),
  }
}

/** The callback form and the promise form differ in one operation, and servers know it. */
export type RequestForm = 'callback' | 'promise'

/** Whether an operation's values travel as they are; all others are encoded. */
export function travelsPlain(name: string, form: RequestForm): boolean {
  return table.get(name)?.plain === true || (name === 'sysrun_login' && form === 'callback')
}

/** The names under which the server is asked for operations that the client calls otherwise. */
export const wireNames: ReadonlyMap<string, string> = new Map(
  [...table].flatMap(([name, { calledBy }]) => (calledBy ? [[calledBy, name]] : [])),
)

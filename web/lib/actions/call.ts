import type { OperationName, Params } from '@common/operations'
import type { OpReply } from '@common/reply'
import type { HttpResponse } from '../request/http'
import { getSysRemotData, getSysRemotDataAsync } from '../request/script-forms'

/** Makes an operation's fields from the values of its caller. Its parameters are counted, so none has a default. */
type Fields<Values extends unknown[]> = (...values: Values) => Params | null | undefined

export type OnReply = (reply: OpReply) => void
export type OnFailure = (error: unknown) => void

/** An action that takes its values, then one function for every reply and one for a lost connection. */
export function calling<Values extends unknown[]>(operation: OperationName, fields: Fields<Values>) {
  return (...args: [...values: Values, onReply?: OnReply, onFailure?: OnFailure]): void => {
    const values = args.slice(0, fields.length) as Values
    const [onReply, onFailure] = args.slice(fields.length) as [((reply: unknown) => void)?, OnFailure?]
    getSysRemotData({ type: operation, method: 'post' }, fields(...values), onReply, onFailure)
  }
}

/** An action that promises the whole response. */
export function responding<Values extends unknown[]>(operation: OperationName, fields: Fields<Values>) {
  return async (...values: Values): Promise<HttpResponse<OpReply>> => {
    const response = await getSysRemotDataAsync({ type: operation, method: 'post' }, fields(...values))
    return response as HttpResponse<OpReply>
  }
}

/** An action that promises the reply. */
export function replying<Values extends unknown[]>(operation: OperationName, fields: Fields<Values>) {
  const respond = responding(operation, fields)
  return async (...values: Values): Promise<OpReply> => (await respond(...values)).data
}

/** Fields for a code that travels in its caller's record, which scripts may read afterwards. */
export const withCode =
  <Field extends string>(field: Field) =>
  (code: string, params?: Params | null) =>
    Object.assign(params ?? {}, { [field]: code } as Record<Field, string>)

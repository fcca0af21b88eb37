import type { Params } from '@common/operations'
import type { DataSetEntry } from '@common/wire/form'
import { textOf } from '@/lib/format/text'
import type { Host } from './host'

type Asking = Pick<Host, 'dsconfig' | 'datapara'>

/** What the form's parameters hold that restrict these data sets. Servers that don't ask for them get none. */
function limitValues({ dsconfig, datapara }: Asking, isMeant: (entry: DataSetEntry) => boolean): Params {
  const names = dsconfig.filter(isMeant).flatMap(({ LimitParams }) => LimitParams ?? [])
  if (!names.length) return {}
  const values = names.map((name) => [name, textOf(datapara[name])])
  return { limitvalues: JSON.stringify(Object.fromEntries(values)) }
}

export const recordLimitValues = (host: Asking) =>
  limitValues(host, ({ DataType }) => DataType === 'datamodel')

/** Goes by the list, as the server does: data sets of other types may have the code of its own. */
export const listLimitValues = (host: Asking, list: string) =>
  limitValues(
    host,
    ({ DataType, TargetCode }) =>
      DataType === 'datalist' && textOf(TargetCode).toLowerCase() === list.toLowerCase(),
  )

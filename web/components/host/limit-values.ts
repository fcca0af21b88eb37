import type { Params } from '@common/operations'
import type { DataSetEntry } from '@common/wire/form'
import { textOf } from '@/lib/format/text'
import type { Host } from './host'

/** What the form's parameters hold that restrict a data set. Servers that don't ask for them get none. */
export function limitValues(
  { dsconfig, datapara }: Pick<Host, 'dsconfig' | 'datapara'>,
  isMeant: (entry: DataSetEntry) => boolean,
): Params {
  const names = dsconfig.find(isMeant)?.LimitParams
  if (!names) return {}
  const values = names.map((name) => [name, textOf(datapara[name])])
  return { limitvalues: JSON.stringify(Object.fromEntries(values)) }
}

export const recordLimitValues = (host: Pick<Host, 'dsconfig' | 'datapara'>) =>
  limitValues(host, ({ DataType }) => DataType === 'datamodel')

import { awaitsNumber } from '@common/awaits-number'
import { textOf } from '@/lib/format/text'
import type { FormHost, Host } from './host'
import { keyOf } from './record/defaults'

/**
 * The key by which something is kept beside a record, such as comments and tags: the value of one of its fields. It is
 * empty while there is no record: its number isn't given yet, or somebody is still typing it.
 */
export function recordKey(host: Host | null, field: string, value: unknown): string {
  const key = textOf(value)
  if (['', awaitsNumber].includes(key.trim())) return ''
  return host && field === keyOf(host) && isNewRecord(host) && host.data[field] === value ? '' : key
}

export const isForm = (host: Host): host is FormHost => host.editVoucher !== undefined

const isNewRecord = ({ voucherinfo, vostate, data }: Host) =>
  Boolean(voucherinfo.voucherno) && vostate === 'add' && !data.keyid

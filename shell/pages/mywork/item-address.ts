import type { WorkItem } from '@common/wire/phone'
import type { WorkKind } from './work-lists'

/**
 * The page that shows an item, below the server's address. Records of the older server pages have one on the
 * "framework" edition alone.
 */
export function itemAddress(kind: WorkKind, item: WorkItem, isCore: boolean): string | undefined {
  const { cformid, cvoucherid, cvoucherno, cnodeid, cversion } = item
  if (cformid) {
    const type = approvalType(kind, item)
    const task = type && { type, node: cnodeid }
    return `zolva/go.htm#/show?${query({ formid: cformid, key: cvoucherid, voucherno: cvoucherno, ...task })}`
  }
  if (isCore) return undefined
  const task = kind === 'db' && { sp: '1', version: cversion, nodeid: cnodeid }
  return `touch/voucher.aspx?${query({ link: '1', reload: '1', vo: cvoucherno, keyid: cvoucherid, ...task })}`
}

/** Whether the form offers all answers ("1", "zf"), agreeing alone ("2") or none ("0"). */
function approvalType(kind: WorkKind, { cverytype, ctype }: WorkItem): string {
  if (kind === 'db') return cverytype === 'work' ? '2' : '1'
  if (kind === 'tz') return ctype === 'zf' ? 'zf' : '0'
  return ''
}

const query = (values: Record<string, string | undefined>): string =>
  Object.entries(values)
    .map(([key, value = '']) => `${key}=${encodeURIComponent(value)}`)
    .join('&')

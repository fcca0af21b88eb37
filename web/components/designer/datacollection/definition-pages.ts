import type { DataSetDefinition } from '@common/wire/data-set'
import { encode } from '@/lib/encoding'
import { baseUrl, ServerType } from '@/lib/server'

/** Opens a page of the platform in a window of its own. */
const open = (address: string) => void window.open(baseUrl() + address, '_blank', 'noopener')

const pageOf = (core: string, framework: string) => (ServerType() === 'core' ? core : framework)

export function showModel({ cvoucherno }: DataSetDefinition): void {
  if (!cvoucherno) return
  const page = pageOf('plat/userdefvoucher', 'sysplat/userdefvoucher.aspx')
  open(`${page}?type=${encodeURIComponent(String(encode(cvoucherno)))}`)
}

export function showList({ clistcode }: DataSetDefinition): void {
  if (!clistcode) return
  open(`${pageOf('plat/listdefine', 'sysplat/listdefine.aspx')}?listcode=${encodeURIComponent(clistcode)}`)
}

/** The form in which the platform's JSON definitions are written. */
const jsonForm = 'f544a730-0044-4895-82b8-93c25713ead9'

/** Nothing for an address, which names no definition. */
export function showJson({ cjsonurl, cjsonurl1 }: DataSetDefinition): void {
  const code = cjsonurl || cjsonurl1 || ''
  if (!code.includes('/')) open(`zolva/go.htm#/show?formid=${jsonForm}&code=${encodeURIComponent(code)}`)
}

export const showCallHelp = (): void => open('zolva/help/webapi.html')

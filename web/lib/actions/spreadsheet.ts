import { addressPart } from '@common/address-part'
import { fileAddress } from '@common/addresses'
import type { Params } from '@common/operations'
import { isRefused } from '@common/reply'
import { safeUrl } from '@common/safe-url'
import { toast } from '../messages'
import { tellFailure } from '../tell-failure'
import { server } from '../server'
import { replying, withCode } from './call'

const produce = replying('userdefexport', withCode('rescode'))

/** Has a server action produce a spreadsheet and opens its download in a new window. */
export async function exportUserDefExcel(code: string, params: Params | null, title: string): Promise<void> {
  try {
    const reply = await produce(code, params)
    if (isRefused(reply)) return toast.warning(reply.msg)
    const { baseUrl, edition } = server()
    const query = `fname=${addressPart(reply.result)}&title=${addressPart(title)}`
    window.open(safeUrl(baseUrl + fileAddress(edition, 'userdefexportdown', query)))
  } catch (failure) {
    tellFailure(failure)
  }
}

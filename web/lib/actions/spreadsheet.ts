/*
 * An export takes two steps: a server action makes the file, and its result then goes back as
 * `fname` in a download address. A refusal ends with a warning and opens nothing; whatever is
 * thrown on the way is told to the user by the one catch.
 */
import { addressPart } from '@common/address-part'
import { fileAddress } from '@common/addresses'
import type { Params } from '@common/operations'
import { isRefused } from '@common/reply'
import { safeUrl } from '@common/safe-url'
import { toast } from '../messages'
import { openLate } from '../page/open-late'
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
    const address = safeUrl(baseUrl + fileAddress(edition, 'userdefexportdown', query))
    // Awaited, since otherwise a rejection from here would pass by the catch.
    await openLate(address, '导出完成，是否下载？', '下载')
  } catch (failure) {
    tellFailure(failure)
  }
}

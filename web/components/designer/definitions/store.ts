import type { Params } from '@common/operations'
import { loading } from '@/lib/messages'
import { accepted, callOperation } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'

/** Changes a definition on the server under a mask. False when that failed; the user has read why. */
export async function change(operation: string, params: Params, text: string): Promise<boolean> {
  const focused = document.activeElement
  const mask = loading(text)
  try {
    accepted(await callOperation(operation, params))
    return true
  } catch (error) {
    tellFailure(error, 'hint')
    // The mask has taken the keyboard away from it.
    if (focused instanceof HTMLElement) focused.focus()
    return false
  } finally {
    mask.close()
  }
}

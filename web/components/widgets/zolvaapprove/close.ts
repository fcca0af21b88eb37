import { isOn } from '@common/design'
import { appCalls, appMessageKinds } from '@common/bridge'
import { postAppMessage } from '@/lib/bridge'
import { bMobile } from '@/lib/environment'
import { toast } from '@/lib/messages'
import { finishInOlderFrame } from '@/lib/platforms/older-frame'
import { openPlatform } from '@/lib/platforms'
import { getLang } from '@/lib/translation'
import { hasNotes } from '@/lib/unsaved'
import type { Host } from '@/components/host'
import { taskList } from '@/components/host/approval/batch'

/** Why a task is left without a decision; the user has been told, but for those whose phone app closes the page. */
const undecided = { hold: '挂起成功', handedOver: '已交给其他人处理' }
export type Undecided = keyof typeof undecided

/** Ends an approval as the surroundings of the form want it. `stay` is for a form that remains in view. */
export async function closeCard(host: Host, stay: () => void, reason?: Undecided): Promise<void> {
  const { urlquery = {}, formkey } = host.formpara
  if (urlquery.msgflag && urlquery.platform === 'dd') return (await openPlatform('dd')).close()
  if (finishInOlderFrame('审批完毕')) return
  // A comment that is still being written would go with the page.
  const isWriting = hasNotes(host)
  if (isOn(urlquery.app) && !isWriting) {
    const data = reason && getLang(undecided[reason])
    return postAppMessage({ type: appMessageKinds.approved, data, call: appCalls.approved })
  }

  const { parent: opener } = host
  const isPhone = bMobile()
  if (opener && formkey) {
    reloadTasks(opener, isPhone ? [] : [taskList, { start: 1, bsearch: 1, where: '' }])
    if (isWriting) stay()
    else host.close()
  } else if (isPhone && !opener && !isWriting) host.options.go('/mywork')
  else stay()
  if (!reason) toast.done('审批完毕')
}

/** The work list of phones knows by itself what to load. */
function reloadTasks(opener: Host, given: unknown[]): void {
  try {
    Reflect.apply(opener.loadListData, opener, given)
  } catch (error) {
    console.warn('待办列表未刷新', error)
  }
}

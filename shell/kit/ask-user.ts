import { closeDialog, showConfirmDialog } from 'vant'
import { getLang } from '@shell/lib/language'

interface Words {
  title?: string
  yes?: string
  no?: string
}

let refuseNow = () => {}

/** The page that asks has gone. */
export function closeQuestion(): void {
  closeDialog()
  refuseNow()
}

/**
 * A question with two buttons. Going back is a no, which Vant itself would leave without an answer. So is another
 * question: there is one dialog for all, and the newest has it.
 */
export function askUser(message: string, { title, yes = '确定', no = '取消' }: Words = {}): Promise<boolean> {
  refuseNow()
  return new Promise((resolve) => {
    const refuse = () => answer(false)
    const answer = (isYes: boolean) => {
      removeEventListener('popstate', refuse)
      resolve(isYes)
    }
    refuseNow = refuse
    addEventListener('popstate', refuse)
    showConfirmDialog({
      title: title && getLang(title),
      message: getLang(message),
      confirmButtonText: getLang(yes),
      cancelButtonText: getLang(no),
    }).then(() => answer(true), refuse)
  })
}

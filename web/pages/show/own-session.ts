import { onScopeDispose, reactive } from 'vue'
import { msg } from '../../lib/messages'
import { askUser } from '../../lib/session'
import { onSessionDoubt } from '../../lib/session-doubt'
import { giveUpUnsaved, holdsUnsaved } from '../../lib/unsaved'

/** A form without a main frame around it looks after its session itself. Forms for strangers have no user. */
export function ownSession(formUser: () => string) {
  const signedInUser = async () => (await askUser()).result?.opercode ?? ''

  async function check(): Promise<void> {
    if (!formUser()) return
    // Without a connection nothing goes out in anybody's name.
    const user = await signedInUser().catch(() => undefined)
    if (user === undefined) return
    session.isLost = user !== formUser()
    if (session.isLost && user && !holdsUnsaved(window)) location.reload()
  }

  const session = reactive({
    isLost: false,
    async resume() {
      if ((await signedInUser()) === formUser()) {
        session.isLost = false
        return msg('连接成功', 2)
      }
      // Nobody else may go on with this user's data.
      giveUpUnsaved(window)
      location.reload()
    },
  })
  onScopeDispose(onSessionDoubt(() => void check()))
  return session
}

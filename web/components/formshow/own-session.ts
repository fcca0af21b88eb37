import { onScopeDispose, reactive } from 'vue'
import { resumeAs, signedInUser } from '@/components/login/resume'
import { msg } from '@/lib/messages'
import { onSessionDoubt } from '@/lib/session-doubt'
import { holdsUnsaved } from '@/lib/unsaved'

/** A form without a main frame around it looks after its session itself. Forms for strangers have no user. */
export function ownSession(formUser: () => string) {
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
    resume: (): Promise<void> =>
      resumeAs(formUser(), () => {
        session.isLost = false
        msg('连接成功', 2)
      }),
  })
  onScopeDispose(onSessionDoubt(() => void check()))
  return session
}

import { onScopeDispose, reactive } from 'vue'
import { resumeAs, signedInUser } from '@/components/login/resume'
import { signOnByToken } from '@/lib/app-user'
import { toast } from '@/lib/messages'
import { endDoubts, onSessionDoubt } from '@/lib/session-doubt'
import { holdsUnsaved } from '@/lib/unsaved'

/** A form without a main frame around it looks after its session itself. Forms for strangers have no user. */
export function ownSession(formUser: () => string) {
  let checking: Promise<void> | undefined

  async function check(): Promise<void> {
    if (!formUser()) return endDoubts(false)
    try {
      let user = await signedInUser()
      if (user !== formUser() && (await signOnByToken())) user = await signedInUser()
      session.isLost = user !== formUser()
      if (!session.isLost) endDoubts(true)
      else if (user && !holdsUnsaved(window)) location.reload()
    } catch {
      // Without a connection nothing goes out in anybody's name.
      endDoubts(false)
    }
  }

  const session = reactive({
    isLost: false,
    resume: (): Promise<void> =>
      resumeAs(formUser(), () => {
        session.isLost = false
        toast.done('连接成功')
        endDoubts(true)
      }),
  })
  const stop = onSessionDoubt(() => {
    checking ??= check().finally(() => (checking = undefined))
  })
  onScopeDispose(stop)
  return session
}

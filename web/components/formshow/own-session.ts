import { onScopeDispose, reactive, watch } from 'vue'
import { isRefused } from '@common/reply'
import { userFollower } from '@/components/login/follow-user'
import { resumeAs, signedInUser } from '@/components/login/resume'
import { signOnByToken } from '@/lib/app-user'
import { toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { endDoubts, onSessionDoubt } from '@/lib/session-doubt'
import { hasGoneOn, holdsUnsaved } from '@/lib/unsaved'

/** Milliseconds, as in the main frame. */
const interval = 30_000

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

  const followUser = userFollower(() => holdsUnsaved(window) || hasGoneOn(window))

  /** A lost session shows with the next request. */
  async function follow(): Promise<void> {
    if (!formUser()) return
    const state = await callOperation('sysrun_checkstate', { sys_auto: '1' }).catch(() => undefined)
    if (state && !isRefused(state)) followUser(state.result)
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
  watch(formUser, follow, { immediate: true })
  const timer = setInterval(() => document.hidden || follow(), interval)
  onScopeDispose(() => {
    stop()
    clearInterval(timer)
  })
  return session
}

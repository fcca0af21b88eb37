import { onScopeDispose, reactive } from 'vue'
import { resumeAs, signedInUser } from '@/components/login/resume'
import { toast } from '@/lib/messages'
import { getUrlCode } from '@/lib/page/address'
import { checkOnLine } from '@/lib/session'
import { onSessionDoubt } from '@/lib/session-doubt'
import { holdsUnsaved } from '@/lib/unsaved'

/** The phone app has opened the page with its user's token. One that is refused would only lock the user out. */
async function signOnByToken(): Promise<boolean> {
  const { userinfo } = getUrlCode()
  if (!userinfo || userinfo === refusedToken) return false
  const reply = await checkOnLine(userinfo).catch(() => undefined)
  const isSignedOn = Number((reply?.data as { bsuc?: unknown } | undefined)?.bsuc) === 1
  if (reply && !isSignedOn) refusedToken = userinfo
  return isSignedOn
}

let refusedToken = ''

/** Nothing without a connection. */
const userNow = () => signedInUser().catch(() => undefined)

/** A form without a main frame around it looks after its session itself. Forms for strangers have no user. */
export function ownSession(formUser: () => string) {
  async function check(): Promise<void> {
    if (!formUser()) return
    let user = await userNow()
    const isBack = user === '' && (await signOnByToken())
    if (isBack) user = await userNow()
    // Without a connection nothing goes out in anybody's name.
    if (user === undefined) return
    session.isLost = user !== formUser()
    if (isBack && !session.isLost) toast.done('连接成功')
    if (session.isLost && user && !holdsUnsaved(window)) location.reload()
  }

  const session = reactive({
    isLost: false,
    resume: (): Promise<void> =>
      resumeAs(formUser(), () => {
        session.isLost = false
        toast.done('连接成功')
      }),
  })
  onScopeDispose(onSessionDoubt(() => void check()))
  return session
}

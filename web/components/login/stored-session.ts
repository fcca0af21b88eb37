import { storedSession } from '@/lib/session'
import { ask } from './ask'

/** Whether the browser remembers a session that the server still accepts. */
export async function hasLiveSession(): Promise<boolean> {
  const session = storedSession()
  if (!session) return false
  try {
    const reply = await ask('sysrun_checkstate', session)
    return Number(reply.bsuc) === 1
  } catch {
    // Nobody has asked for anything yet: the form is there, and its own requests tell what is wrong.
    return false
  }
}

import { store } from '../../lib/store'
import { ask } from './ask'

/** Whether the browser remembers a session that the server still accepts. */
export async function hasLiveSession(): Promise<boolean> {
  const [code, flag, date] = ['username', 'info', 'date'].map(store.get)
  if (!code || !flag || !date) return false
  try {
    const reply = await ask<{ bsuc?: unknown }>('sysrun_checkstate', { code, flag, date })
    return Number(reply.bsuc) === 1
  } catch {
    // Nobody has asked for anything yet: the form is there, and its own requests tell what is wrong.
    return false
  }
}

import { events } from './events'
import { store, stored, storedJson } from './storage'

export type UserCard = Partial<
  Record<'corpName' | 'userName' | 'depName' | 'posName' | 'userCode' | 'mobile' | 'email', string>
>

/** Who signed in last, as the server described them. */
export const readUserCard = () => storedJson<UserCard>('logininfo', {})

/** Each sign-in and each renewal of it brings the card anew: its user may have moved, or got another name. */
export function keepUserCard(card: unknown): void {
  const text = JSON.stringify(card ?? {})
  if (text === stored('logininfo')) return
  store('logininfo', text)
  store('zolvarefresh3', '1')
  events.emit('usermoved')
}

/** The user works in another company since, and the profile page shows the card again. */
export function noteCompany(corpName: string): void {
  const card = readUserCard()
  if (card.corpName === corpName) return
  store('logininfo', JSON.stringify({ ...card, corpName }))
  store('zolvarefresh3', '1')
}

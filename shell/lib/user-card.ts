import { store, storedJson } from './storage'

export type UserCard = Partial<
  Record<'corpName' | 'userName' | 'depName' | 'posName' | 'userCode' | 'mobile' | 'email', string>
>

/** Who signed in last, as the server described them. */
export const readUserCard = () => storedJson<UserCard>('logininfo', {})

/** The user works in another company since, and the profile page shows the card again. */
export function noteCompany(corpName: string): void {
  const card = readUserCard()
  if (card.corpName === corpName) return
  store('logininfo', JSON.stringify({ ...card, corpName }))
  store('zolvarefresh3', '1')
}

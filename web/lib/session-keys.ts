import { store } from './store'

/** Forgets the session in this browser; the server's side ends by signing out. */
export function cancelLogin(): void {
  for (const key of ['username', 'date', 'info', 'soketurl', 'loginform']) store.set(key, '')
}

import type { Right, User } from './operation'

/** Administrators may do everything; a list joined by "," asks for one of its rights. */
export function mayUse(user: User | undefined, rights: string): boolean {
  const wanted = rights.split(',') as Right[]
  if (wanted.includes('open')) return true
  return (
    user !== undefined &&
    (user.rights.includes('admin') || wanted.some((right) => user.rights.includes(right)))
  )
}

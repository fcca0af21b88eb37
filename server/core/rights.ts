import type { Right, User } from './operation'

/** Whether the company's files close something to the user. What is everybody's, strangers see too where an open form shows it. */
export const isClosedTo = (user: Pick<User, 'rights'> | undefined, rights = 'user'): boolean =>
  rights !== 'user' && !mayUse(user, rights)

/** Administrators may do everything; a list joined by "," asks for one of its rights. */
export function mayUse(user: Pick<User, 'rights'> | undefined, rights: string): boolean {
  const wanted = rights.split(',') as Right[]
  if (wanted.includes('open')) return true
  return (
    user !== undefined &&
    (user.rights.includes('admin') || wanted.some((right) => user.rights.includes(right)))
  )
}

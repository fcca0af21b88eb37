import { refuse, type User } from './operation'

/** The app names its user in many requests, beside the session that counts. */
export function checkSelf(user: User, code: string): void {
  if (code && code !== user.code) refuse('不能使用其他用户的数据，请重新登录')
}

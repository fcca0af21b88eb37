/*
 * Reads stored mail accounts and turns what a page sends into a checked row, without storing it.
 * Lookups are bound to the owner, so another user's account counts as missing. Passwords sit
 * encrypted in the row and passwordOf decrypts them when one is needed. Input that doesn't fit
 * ends in refuse.
 */
import { randomUUID } from 'node:crypto'
import { say } from '../../common/sentence'
import { keptPassword } from '../../common/wire/mail'
import { textOf } from '../core/call'
import type { Db } from '../core/database'
import { refuse, type CallContext, type User } from '../core/operation'
import { decrypt, encrypt } from './passwords'
import { readAddress } from './recipients'

export interface AccountRow {
  id: string
  owner: string
  email: string
  is_default: number
  password: string
  fetch_host: string
  fetch_ssl: number
  fetch_port: number
  send_host: string
  send_ssl: number
  send_port: number
  /**
   * A text, 'true' or 'false', unlike the other flags, which are 1 or 0. Both texts are truthy, so
   * compare it.
   */
  autodel: string
}

/**
 * The default account comes first; without one, the lowest rowid does.
 */
export const accountsOf = (db: Db, { code }: Pick<User, 'code'>): AccountRow[] =>
  db.all<AccountRow>('select * from mail_accounts where owner = ? order by is_default desc, rowid', code)

export const findAccount = (db: Db, { code }: User, email: string): AccountRow | undefined =>
  email
    ? db.one<AccountRow>('select * from mail_accounts where owner = ? and email = ?', code, email)
    : undefined

export const flag = (value: unknown) => (value ? 'true' : 'false')

/**
 * An account as its page sends it, and the id of the one that an earlier try has made of it. The placeholder stands for the
 * stored password.
 */
export function readAccount(sent: Record<string, unknown>, context: CallContext, made = ''): AccountRow {
  const { db, user, settings } = context
  // Trims before measuring. The password below bypasses this, so its spaces are kept.
  const text = (name: string) => {
    const value = textOf(sent[name]).trim()
    return value.length > 300 ? refuse(say`参数 ${name} 太长`) : value
  }
  const email = readAddress(text('email')) ?? ''
  if (!/@.+\../.test(email)) refuse('请输入正确的邮箱地址')
  const id = text('id')
  // An id made earlier leads a repeated save back to its row. If that row is gone, a new account
  // is made; only a missing id that the page itself sent is refused.
  const known = accountsOf(db, user).find((account) => account.id === (id || made))
  if (id && !known) refuse('邮箱账号不存在或已被删除')

  const account = {
    id: known?.id ?? randomUUID(),
    owner: user.code,
    email,
    is_default: Number(text('defaccount') === 'true'),
    fetch_host: host(text('pop3'), '收邮件服务器'),
    fetch_ssl: Number(text('popssl') === 'true'),
    fetch_port: port(text('popport'), '收邮件服务器'),
    send_host: host(text('smtp'), '发邮件服务器'),
    send_ssl: Number(text('smtpssl') === 'true'),
    send_port: port(text('smtpport'), '发邮件服务器'),
    autodel: flag(text('autodel') === 'true'),
  }
  const password = textOf(sent.emailpwd)
  if (password !== keptPassword) return { ...account, password: encrypt(password, settings) }
  // The placeholder has nothing to stand for when there is no stored account.
  if (!known) return refuse('请输入密码')
  // Whoever sits down at an open page could otherwise have the password sent to a server of theirs.
  const isMoved = account.fetch_host !== known.fetch_host || account.send_host !== known.send_host
  // Hosts are lowercased on both sides, so a change of letter case is no move.
  return isMoved ? refuse('更换服务器后请重新输入密码') : { ...account, password: known.password }
}

const host = (text: string, title: string): string =>
  /^[\w.:-]+$/.test(text) ? text.toLowerCase() : refuse(say`${title}的地址无效`)

/**
 * An empty text becomes 0 and is refused like "25.5"; 1 to 65535 pass.
 */
function port(text: string, title: string): number {
  const number = Number(text)
  return Number.isInteger(number) && number > 0 && number < 65_536
    ? number
    : refuse(say`${title}的端口号无效`)
}

/**
 * An empty column gives an empty password without decrypting. With "??", a password that decrypts
 * to an empty text is returned, and only an unreadable one is refused.
 */
export function passwordOf(account: AccountRow, { settings }: Pick<CallContext, 'settings'>): string {
  return account.password
    ? (decrypt(account.password, settings) ?? refuse(say`${account.email} 的密码已无法读取，请重新输入`))
    : ''
}

import type { OpReply } from '@common/reply'
import { callMail } from './request'

/** What the compose page opens. */
export interface MailPara {
  keyid: string
  /** Edit and send again, forward, reply; empty for a draft. */
  type: '' | 'sent' | 'redirect' | 'remail'
  /** "recdata" for a received mail. */
  tb?: '' | 'recdata'
}

/** Received and written mails have fields of their own. */
export type MailRow = { id: string } & Partial<
  Record<'bread' | 'cfrom' | 'ctitle' | 'cemail' | 'ddate' | 'mailto' | 'title', string>
>

interface Column {
  title: string
  field: keyof MailRow
  kind: 'state' | 'who' | 'subject' | 'date' | 'account'
  /** A click opens the mail. */
  opens?: boolean
}

interface RowAction {
  caption: string
  /** How the compose page opens the mail; without it the mail is shown for reading. */
  type?: MailPara['type']
}

export interface Folder {
  heading: string
  /** The operation that lists its mails. */
  load: 'myrec' | 'mysent' | 'mydraft' | 'mydel'
  /** Mails can be fetched from the user's accounts. */
  receives?: boolean
  searched: (keyof MailRow)[]
  removal: { caption: string; send: (ids: string) => Promise<OpReply> }
  columns: Column[]
  actions: RowAction[]
  /** The title of the dialog that a row opens. */
  dialog: string
  /** What a reader finds in the empty folder. */
  nothing: string
  /** A mail sent from one of its dialogs calls the list back. */
  isHost: boolean
}

const read: Pick<Folder, 'searched' | 'actions' | 'dialog' | 'isHost'> = {
  searched: ['ctitle', 'cfrom'],
  actions: [{ caption: '查看' }],
  dialog: '邮件查看',
  isHost: true,
}

const written: Pick<Folder, 'searched' | 'removal' | 'columns'> = {
  searched: ['title', 'mailto'],
  removal: { caption: '删除', send: (keys) => callMail('delmysent', { keys }) },
  columns: [
    { title: '日期', field: 'ddate', kind: 'date' },
    { title: '收件人', field: 'mailto', kind: 'who' },
    { title: '标题', field: 'title', kind: 'subject' },
  ],
}

/** The folders by the names of their routes. */
export const folders: Record<string, Folder> = {
  myrec: {
    ...read,
    heading: '收件箱',
    load: 'myrec',
    receives: true,
    removal: { caption: '删除', send: (mailids) => callMail('delmail', { mailids }) },
    columns: [
      { title: '状态', field: 'bread', kind: 'state' },
      { title: '发件人', field: 'cfrom', kind: 'who' },
      { title: '标题', field: 'ctitle', kind: 'subject', opens: true },
      { title: '日期', field: 'ddate', kind: 'date' },
      { title: '收件邮箱', field: 'cemail', kind: 'account' },
    ],
    nothing: '收件箱里没有邮件',
  },
  mysent: {
    ...written,
    heading: '已发送',
    load: 'mysent',
    actions: [
      { caption: '编辑', type: 'sent' },
      { caption: '转发', type: 'redirect' },
    ],
    dialog: '邮件编辑',
    nothing: '还没有发送过邮件',
    isHost: false,
  },
  mydraft: {
    ...written,
    heading: '草稿箱',
    load: 'mydraft',
    actions: [{ caption: '查看', type: '' }],
    dialog: '邮件草稿',
    nothing: '没有草稿',
    isHost: true,
  },
  mydel: {
    ...read,
    heading: '垃圾箱',
    load: 'mydel',
    removal: { caption: '彻底删除', send: (mailids) => callMail('delmail1', { mailids }) },
    columns: [
      { title: '日期', field: 'ddate', kind: 'date' },
      { title: '收件人', field: 'mailto', kind: 'who' },
      { title: '标题', field: 'ctitle', kind: 'subject' },
    ],
    nothing: '垃圾箱是空的',
  },
}

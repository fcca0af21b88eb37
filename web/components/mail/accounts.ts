import { reactive } from 'vue'
import { isRefused } from '@common/reply'
import { keptPassword, type MailAccount } from '@common/wire/mail'
import { withBusy } from '@/lib/busy'
import { confirm, toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { accepted, callOperation, resultRows } from '@/lib/request/operation'
import { newTries } from '@/lib/request/tries'
import { askUser } from '@/lib/session'
import { tellFailure } from '@/lib/tell-failure'

/** A port may be missing while it is typed. */
export type AccountForm = Omit<MailAccount, 'popport' | 'smtpport'> &
  Record<'popport' | 'smtpport', number | ''>

const blank: AccountForm = {
  id: '',
  opercode: '',
  email: '',
  defaccount: 'false',
  emailpwd: '',
  pop3: '',
  popssl: 'true',
  popport: 995,
  smtp: '',
  smtpssl: 'true',
  smtpport: 465,
  autodel: 'false',
}

/** Which ports go with and without a protected connection. */
const ports = { pop: { true: 993, false: 143 }, smtp: { true: 465, false: 25 } }

const isAddress = (text: string) => /^\w[-\w.+]*@(?:[A-Za-z0-9-]+\.)+[A-Za-z]{2,14}$/.test(text)

/** The user's mail accounts, and the one that is being edited. */
export function createAccounts() {
  /** An account whose storing was tried, and whose id is not known yet. */
  let sent: AccountForm | undefined
  /** The address of the account that the form has added, and still shows. */
  let added = ''
  let tries = newTries()

  const accounts = reactive({
    logincode: '',
    maillist: [] as MailAccount[],
    isLoaded: false,
    /** Why the list did not come. */
    listFault: '',
    mailinfo: { ...blank },
    /** What is wrong with the address. */
    fault: '',

    async start(): Promise<void> {
      try {
        const { result } = await askUser()
        if (!result) return
        accounts.logincode = accounts.mailinfo.opercode = result.opercode ?? ''
        await accounts.load()
      } catch (error) {
        accounts.listFault = failureText(error)
      }
    },

    async load(): Promise<void> {
      accounts.maillist = resultRows(
        await callOperation('sysrun_getmailaccount', { code: accounts.logincode }),
      )
      accounts.isLoaded = true
      accounts.listFault = ''
      // Stored again without it, the account would be there twice.
      const stored = accounts.maillist.find(({ email }) => email === sent?.email)
      if (sent && stored) sent.id = stored.id
      sent = undefined
    },

    add(): void {
      accounts.mailinfo = { ...blank, opercode: accounts.logincode }
      accounts.fault = ''
      added = ''
      tries = newTries()
    },

    edit(account: MailAccount): void {
      accounts.mailinfo = { ...account }
      accounts.fault = ''
      added = ''
    },

    checkAddress(): boolean {
      const { email } = accounts.mailinfo
      if (!email) accounts.fault = '请输入邮箱地址'
      else accounts.fault = isAddress(email) ? '' : '请输入正确的邮箱地址'
      return !accounts.fault
    },

    /** Most providers name their servers after the domain. */
    addressChanged(): void {
      const { mailinfo } = accounts
      mailinfo.email = mailinfo.email.trim()
      const domain = mailinfo.email.split('@')[1]
      if (domain === undefined) return
      Object.assign(mailinfo, { smtp: `smtp.${domain}`, pop3: `imap.${domain}` })
      accounts.setSsl('pop', true)
      accounts.setSsl('smtp', true)
    },

    setSsl(server: 'pop' | 'smtp', isOn: boolean): void {
      const flag = isOn ? 'true' : 'false'
      accounts.mailinfo[`${server}ssl`] = flag
      accounts.mailinfo[`${server}port`] = ports[server][flag]
    },

    /** The dots of a stored password are no part of a new one. */
    setPassword(typed: string): void {
      const { mailinfo } = accounts
      const isNew = mailinfo.emailpwd === keptPassword && typed !== keptPassword
      mailinfo.emailpwd = isNew ? typed.replaceAll(keptPassword.charAt(0), '') : typed
    },

    async save(): Promise<void> {
      if (!accounts.checkAddress()) return
      const { mailinfo } = accounts
      // Whoever types the next address over the one just added means another account.
      if (added && mailinfo.email !== added) {
        mailinfo.id = added = ''
        tries = newTries()
      }
      await withBusy(
        '保存中...',
        async () => {
          if (sent) await accounts.load()
          if (!mailinfo.id) sent = mailinfo
          const data = JSON.stringify(mailinfo)
          const reply = await callOperation('sysrun_savemailaccount', { data, ...tries() })
          if (isRefused(reply)) sent = undefined
          accepted(reply)
          if (sent) added = mailinfo.email
          await accounts.load()
        },
        500,
      )
    },

    async test(): Promise<void> {
      const filled = { ...accounts.mailinfo, id: 'new', opercode: 'own' }
      if (Object.values(filled).some((value) => !String(value).trim())) return toast.warning('请填写完整信息')
      const data = JSON.stringify(accounts.mailinfo)
      const reply = await withBusy('邮箱测试中...', async () =>
        accepted(await callOperation('sysrun_testmailaccount', { data })),
      )
      if (reply) toast.done('测试成功')
    },

    async remove({ id }: MailAccount): Promise<void> {
      if (!(await confirm('确定要删除吗', '删除'))) return
      try {
        accepted(await callOperation('sysrun_deletemailaccount', { mailid: id }))
        await accounts.load()
      } catch (error) {
        tellFailure(error)
      }
    },
  })
  return accounts
}

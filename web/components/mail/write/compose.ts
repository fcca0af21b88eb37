/*
 * Assembles the state behind the compose page and opens the mail in it. Drafting, recipients,
 * delivery and files come as features that share one host; the one defined here fills that host
 * when `start` is called. It checks the login, then reads the stored mail or, for a new one,
 * fetches the signature template. The sender is settled next, and only then is the message
 * recorded as the unchanged state.
 */
import { failureText } from '@/lib/request/failure'
import { accepted } from '@/lib/request/operation'
import { getLoginInfo } from '@/lib/session'
import { tellFailure } from '@/lib/tell-failure'
import { createHost, type HostFeature, type HostOptions } from '@/components/host'
import type { MailPara } from '../folders'
import { callMail } from '../request'
import { delivery, type Delivery } from './delivery'
import { draft, openedDraft, type DraftState } from './draft'
import { files } from './files'
import { people, type People } from './people'
import { signed } from './quote'

export interface Opening {
  /** The mail can be written. */
  isReady: boolean
  /** Why it can't. */
  openingFault: string
  start(): Promise<void>
}

const opening =
  (mailpara: MailPara | undefined): HostFeature<Opening, DraftState & People & Delivery> =>
  (host) => {
    // Replies and forwards, which have both a type and a table, are read by `maildata1`; blank
    // text in either leads to `maildata`.
    async function open({ keyid, type = '', tb = '' }: MailPara): Promise<void> {
      const operation = type.trim() && tb.trim() ? 'maildata1' : 'maildata'
      const mail = accepted(await callMail(operation, { key: keyid })).result
      // Written on without its text, the stored mail would be lost.
      if (!mail) throw new Error('邮件不存在或已被删除')
      host.mailinfo = openedDraft(mail, type)
      host.basekey = mail.editkey ?? ''
    }

    // A missing signature is only reported, so a new mail can be written without it.
    async function sign(): Promise<void> {
      try {
        const { result } = accepted(await callMail('gettmp', {}))
        host.mailinfo.content = signed(result?.ctemplate)
      } catch (error) {
        tellFailure(error)
      }
    }

    return {
      isReady: false,
      openingFault: '',
      async start() {
        host.openingFault = ''
        try {
          if (!(await getLoginInfo(host))) throw new Error('没有登录或登录已失效，请重新登录')
          if (mailpara) {
            const { keyid, type, tb = '' } = mailpara
            host.source = { sourceid: keyid, type, tb }
            host.mailinfo.keyid = keyid
            host.bwritenew = '0'
          }
          // Not awaited: a slow list of people must not hold up the opening, and `send` waits for
          // it where needed.
          host.loadPeople()
          await (mailpara ? open(mailpara) : sign())
          host.chooseSender()
          // Has to follow the steps above, or the signature and the chosen sender would count as
          // unsaved changes.
          host.kept = host.message
          host.isReady = true
        } catch (error) {
          host.openingFault = failureText(error)
        }
      },
    }
  }

/** The host of the compose page: its attachments and the person picker find it. */
export function createCompose(mailpara: MailPara | undefined, options: Partial<HostOptions>) {
  const host = createHost({ ...options, features: [draft, people, delivery, opening(mailpara), files] })
  host.voucherinfo.voucherno = 'mail'
  return host
}

export type ComposeHost = ReturnType<typeof createCompose>

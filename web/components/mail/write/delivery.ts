import { nextTick, watch } from 'vue'
import type { OpReply } from '@common/reply'
import type { Words } from '@common/sentence'
import { filesChanged, wentOn, type MailRequest } from '@common/wire/mail'
import { asMarkup } from '@/kit/escape'
import { withBusy } from '@/lib/busy'
import { uuid } from '@/lib/format/keys'
import { toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { accepted } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { getPhrase } from '@/lib/translation'
import type { HostFeature } from '@/components/host'
import { callMail } from '../request'
import { peopleFields, type DraftState } from './draft'
import type { People } from './people'
import { fileFaults, listFiles, shownFiles } from './files'
import { faultOf, type RuledField, ruledFields } from './rules'

/** Saving and sending. */
export interface Delivery {
  /** What the page was opened with. While it has a type, the page works on a copy that is not stored yet. */
  source: { sourceid: string; type: MailRequest['copytype']; tb: string }
  faults: Partial<Record<RuledField, Words>>
  check(field: RuledField): void
  isSaving: boolean
  savedAt: Date | undefined
  saveDraft(): Promise<void>
  /** Makes sure that the mail's key is its own, and no longer that of the copied mail. */
  ownKey(): Promise<boolean>
  isSending: boolean
  /** Why the mail could not be sent, until it is tried again. */
  sendingFault: string
  /** Whether the mail was sent. */
  send(): Promise<boolean>
}

export const delivery: HostFeature<Delivery, DraftState & People> = (host) => {
  /** What reaches the server twice under it is one mail. */
  let editkey = uuid()
  let storing: Promise<void> | undefined

  const isCopy = () => Boolean(host.source.type.trim())
  const request = () =>
    ({
      data: JSON.stringify(host.message),
      savetype: isCopy() ? '1' : '',
      editkey,
      basekey: host.basekey,
      copytype: host.source.type,
      files: shownFiles(host),
    }) satisfies MailRequest

  /** The mail may have gone out unheard, or been written on in another tab. What stands here becomes a mail of its own. */
  function startAnew(): void {
    editkey = uuid()
    if (!isCopy()) host.source = { sourceid: host.mailinfo.keyid, type: 'sent', tb: '' }
  }

  /** What another tab has done meanwhile, and what becomes of the mail for it. After that, the same can be asked again. */
  async function changeMeanwhile(
    { msg = '', result }: OpReply,
    rest: Record<typeof wentOn | typeof filesChanged, string>,
  ): Promise<string> {
    if (result === wentOn) startAnew()
    else if (result === filesChanged) await listFiles(host)
    else return ''
    return getPhrase(msg, rest[result])
  }

  async function store(): Promise<void> {
    const { message } = host
    const save = () => callMail('savemail', request())
    let reply = await save()
    const change = await changeMeanwhile(reply, {
      wentOn: '，这里的内容另存为新的草稿',
      filesChanged: '，附件列表已更新',
    })
    if (change) {
      toast.warning(asMarkup(change), 6000)
      reply = await save()
    }
    accepted(reply)
    if (isCopy()) {
      if (!reply.result) throw new Error('保存失败，请重试')
      host.mailinfo.keyid = reply.result
      host.source.type = ''
    }
    // Something may have been typed meanwhile.
    host.kept = message
    host.hasLooseFiles = false
    host.savedAt = new Date()
  }

  /** One at a time. */
  function storeOnce(): Promise<void> {
    host.isSaving = true
    storing ??= store().finally(() => {
      storing = undefined
      host.isSaving = false
    })
    return storing
  }

  // What was wrong is right as soon as it has been put right.
  watch([() => host.message, () => ({ ...host.typed })], () => {
    for (const field of ruledFields) if (host.faults[field]) host.check(field)
  })

  return {
    source: { sourceid: '', type: '', tb: '' },
    faults: {},
    check(field) {
      host.faults[field] = faultOf(host, field)
    },

    isSaving: false,
    savedAt: undefined,
    async saveDraft() {
      peopleFields.forEach(host.takeTyped)
      try {
        const isJoined = Boolean(storing)
        await storeOnce()
        // What was written since the running save began is not in it.
        if (isJoined && host.isChanged) await storeOnce()
        toast.done('保存成功')
      } catch (error) {
        tellFailure(error)
      }
    },
    async ownKey() {
      if (!isCopy()) return true
      const isStored = await withBusy('保存中...', () => storeOnce().then(() => true))
      // Whatever shows the files learns the key.
      await nextTick()
      return Boolean(isStored)
    },

    isSending: false,
    sendingFault: '',
    async send() {
      host.sendingFault = ''
      peopleFields.forEach(host.takeTyped)
      if ((await host.pending.settled()) !== 'whole') return false
      ruledFields.forEach(host.check)
      if (ruledFields.some((field) => host.faults[field])) return false
      host.isSending = true
      const isSent = await withBusy('发送中...', async () => {
        try {
          await storing
          const [fault] = fileFaults(host)
          if (fault) throw new Error(fault)
          const reply = await callMail('sendmail', request())
          const change = await changeMeanwhile(reply, {
            wentOn: '，再次点击“发送”会作为新邮件发出',
            filesChanged: '，附件列表已更新，请核对后再次点击“发送”',
          })
          if (change) throw new Error(change)
          accepted(reply)
          return true
        } catch (error) {
          host.sendingFault = failureText(error)
          return false
        } finally {
          host.isSending = false
        }
      })
      if (!isSent) return false
      host.kept = host.message
      host.hasLooseFiles = false
      return true
    },
  }
}

import { computed, onScopeDispose, watch } from 'vue'
import type { MailMessage, StoredMail } from '@common/wire/mail'
import { uuid } from '@/lib/format/keys'
import { askBeforeUnload } from '@/lib/unsaved'
import type { HostFeature } from '@/components/host'
import { split } from './entries'
import { fileFaults } from './files'
import { quoted } from './quote'

export interface Draft extends Pick<MailMessage, 'mailfrom' | 'title' | 'content'> {
  innermail: '0' | '1'
  mailto: string[]
  mailcc: string[]
  /** The mail's key, under which its attachments are stored too. */
  keyid: string
}

export const peopleFields = ['mailto', 'mailcc'] as const
export type PeopleField = (typeof peopleFields)[number]

/** What is being written, and whether it would be lost. */
export interface DraftState {
  mailinfo: Draft
  /** What was typed into a field of recipients and is none yet. */
  typed: Record<PeopleField, string>
  /** The same as it travels. */
  message: MailMessage
  /** Tells the server which version the page has opened. */
  basekey: string
  /** As it was opened or saved last. */
  kept: MailMessage
  /** Files were attached to a mail that has not been saved yet. */
  hasLooseFiles: boolean
  isChanged: boolean
}

export const draft: HostFeature<DraftState> = (host) => {
  let release: (() => void) | undefined
  watch(
    () => host.isChanged,
    (isChanged) => {
      // The main frame asks before it closes the tab of such a host.
      host.vostate = isChanged ? 'edit' : 'browse'
      release?.()
      release = isChanged ? askBeforeUnload() : undefined
    },
    { flush: 'sync' },
  )
  onScopeDispose(() => release?.())

  const mailinfo = emptyDraft()
  return {
    mailinfo,
    typed: { mailto: '', mailcc: '' },
    message: computed(() => messageOf(host.mailinfo)),
    basekey: '',
    kept: messageOf(mailinfo),
    hasLooseFiles: false,
    isChanged: computed(
      () =>
        host.hasLooseFiles ||
        // A stored draft lacks it.
        Object.values(host.typed).some(Boolean) ||
        fileFaults(host).length > 0 ||
        differs(host.kept, host.message),
    ),
  }
}

function emptyDraft(): Draft {
  return { innermail: '0', mailfrom: '', mailto: [], mailcc: [], title: '', content: '', keyid: uuid() }
}

function messageOf({ keyid, ...draft }: Draft): MailMessage {
  const { mailfrom, mailto, mailcc, title, content, innermail } = draft
  return {
    mailfrom,
    mailto: mailto.join(','),
    mailcc: mailcc.join(','),
    title,
    content,
    id: keyid,
    innermail,
  }
}

function differs(kept: MailMessage, message: MailMessage): boolean {
  const names = Object.keys(message) as (keyof MailMessage)[]
  return names.some((name) => name !== 'id' && kept[name] !== message[name])
}

/** What a stored mail becomes when it is written on, forwarded or answered. */
export function openedDraft(mail: StoredMail, type: string): Draft {
  const draft: Draft = {
    innermail: mail.innermail === '1' ? '1' : '0',
    mailfrom: mail.mailfrom,
    mailto: split(mail.mailto),
    mailcc: split(mail.mailcc),
    title: mail.title,
    content: mail.content,
    keyid: mail.id,
  }
  if (type !== 'redirect' && type !== 'remail') return draft
  return {
    ...draft,
    mailfrom: mail.email,
    mailto: type === 'remail' ? split(mail.replyto || mail.mailfrom) : [],
    mailcc: [],
    title: `Fw:${mail.title}`,
    content: quoted(mail, type),
  }
}

import { computed } from 'vue'
import { latest } from '@common/latest'
import { withBusy } from '@/lib/busy'
import { uuid } from '@/lib/format/keys'
import { confirm, toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { accepted, resultRows } from '@/lib/request/operation'
import { getLoginInfo } from '@/lib/session'
import { tellFailure } from '@/lib/tell-failure'
import { createHost, useHost, type Host, type HostFeature, type HostOptions } from '@/components/host'
import { folders, type Folder, type MailPara, type MailRow } from './folders'
import { callMail } from './request'

/** A folder's mails, and the dialogs in which they are read and written. */
export interface MailList {
  folder: Folder
  /** As the server sent them; absent until they have come. */
  rows: MailRow[] | undefined
  /** Why they could not be loaded. */
  fault: string
  /** What is being typed, and what the list is searched for. */
  inputfilter: string
  filtertext: string
  curpage: number
  pagesize: number
  /** The ids of the ticked rows, which are all in view. */
  selection: string[]
  found: MailRow[]
  shown: MailRow[]
  pagecount: number

  start(): Promise<void>
  load(): Promise<void>
  showPage(page: number): void
  search(): void
  remove(): Promise<void>
  receive(): Promise<void>

  /** The mail that is being read. */
  mailid: string
  /** The folder's own dialog, and that in which a received mail is answered. */
  editvisible: boolean
  sendvisible: boolean
  /** What the compose page opens. */
  maildata: MailPara
  /** New at each opening, so that nothing of the one before it survives. */
  viewflag: string
  sendflag: string
  open(row: MailRow, type?: MailPara['type']): void
  resend(): void
  /** Called by the compose page after a mail was sent. */
  closemail(): void
  /** Called by it after a draft was saved. */
  draftsaved(): void
}

const mailList =
  (folder: Folder): HostFeature<MailList> =>
  (host) => {
    const newest = latest()
    const found = computed(() => {
      const isFound = (row: MailRow) => folder.searched.some((field) => row[field]?.includes(host.filtertext))
      return (host.rows ?? []).filter((row) => !host.filtertext || isFound(row))
    })
    const shown = computed(() => {
      const end = host.curpage * host.pagesize
      return host.found.slice(end - host.pagesize, end)
    })

    return {
      folder,
      rows: undefined,
      fault: '',
      inputfilter: '',
      filtertext: '',
      curpage: 1,
      pagesize: 10,
      selection: [],
      found,
      shown,
      pagecount: computed(() => Math.max(1, Math.ceil(host.found.length / host.pagesize))),

      async start() {
        host.fault = ''
        try {
          if (await getLoginInfo(host)) await host.load()
          else host.fault = '没有登录或登录已失效，请重新登录'
        } catch (error) {
          host.fault = failureText(error)
        }
      },

      async load() {
        try {
          const reply = await newest(callMail(folder.load, {}))
          if (!reply) return
          host.rows = resultRows<MailRow>(reply)
          host.fault = ''
          host.showPage(host.curpage)
        } catch (error) {
          if (!host.rows) host.fault = failureText(error)
          tellFailure(error)
        }
      },

      showPage(page) {
        host.curpage = Math.min(page, host.pagecount)
        // What is deleted is always in view.
        host.selection = []
      },

      search() {
        host.filtertext = host.inputfilter
        host.showPage(1)
      },

      async remove() {
        if (!host.selection.length) return toast.warning('请选择删除邮件')
        const ids = host.selection.join(',')
        if (!(await confirm('确定要删除吗', '删除'))) return
        try {
          accepted(await folder.removal.send(ids))
        } catch (error) {
          return tellFailure(error)
        }
        toast.done('删除成功')
        await host.load()
      },

      async receive() {
        const reply = await withBusy('邮件收取中...', async () => accepted(await callMail('recmail', {})))
        if (reply) toast.done('收取完成')
        // When one account fails, the others may have brought something.
        await host.load()
      },

      mailid: '',
      editvisible: false,
      sendvisible: false,
      maildata: { keyid: '', type: '' },
      viewflag: '',
      sendflag: '',

      open(row, type) {
        host.mailid = row.id
        if (type === undefined) {
          if ('bread' in row) row.bread = '1'
        } else host.maildata = { keyid: row.id, type }
        host.viewflag = uuid()
        host.editvisible = true
      },

      resend() {
        host.sendflag = uuid()
        host.editvisible = false
        host.sendvisible = true
      },

      closemail() {
        host.options.go('sendinfo', () => {
          host.editvisible = false
          host.sendvisible = false
        })
      },
      draftsaved() {
        if (folder === folders.mydraft) void host.load()
      },
    }
  }

export function createMailList(folder: Folder, options: Partial<HostOptions>) {
  return createHost({ ...options, features: [mailList(folder)] })
}

/** The list in whose dialog a mail is shown. */
export function useMailList(): (Host & MailList) | null {
  const host = useHost()
  return host && 'resend' in host ? (host as Host & MailList) : null
}

import type { WorkItem } from '@common/wire/phone'
import { reactive } from 'vue'
import { pagedList, type PagedList } from '@shell/kit/list'
import { events } from '@shell/lib/events'
import { accepted, getUserInfo, postasync } from '@shell/lib/server'

/** What narrows a list. It travels as JSON, and an empty text is no condition. */
export interface WorkFilter {
  commitcode: string
  verytype: string[]
  readstate: string[]
  /** The first and the last day, as "yyyy-MM-dd". */
  range: [string, string]
  des: string
  title: string
}

export type WorkKind = 'db' | 'tz' | 'yb' | 'sq'

type Ask = 'sysrun_mywork' | 'sysrun_mynotice' | 'sysrun_myapproved' | 'sysrun_myapply'

const listsByKind: { kind: WorkKind; title: string; operation: Ask; empty: string }[] = [
  { kind: 'db', title: '待办', operation: 'sysrun_mywork', empty: '暂无待办信息' },
  { kind: 'tz', title: '知会', operation: 'sysrun_mynotice', empty: '暂无知会信息' },
  { kind: 'yb', title: '已办', operation: 'sysrun_myapproved', empty: '暂无已办信息' },
  { kind: 'sq', title: '我的', operation: 'sysrun_myapply', empty: '暂无数据' },
]

/** What waits in these counts towards the badge of the work tab. */
export const waits = (kind: WorkKind): boolean => kind === 'db' || kind === 'tz'

export interface WorkList {
  kind: WorkKind
  title: string
  empty: string
  /** Stands at the title; empty for none. */
  count: string
  filter: WorkFilter
  items: PagedList<WorkItem>
}

export const workLists = (): WorkList[] => listsByKind.map(workList)

function workList({ kind, title, operation, empty }: (typeof listsByKind)[number]): WorkList {
  let asked = ''
  const items = pagedList<WorkItem>(async (page, before) => {
    // Later pages go on with the first one's filter, whatever has been typed since.
    if (page === 1) asked = JSON.stringify(list.filter)
    const after = before.at(-1)?.place ?? ''
    const question = { userinfo: getUserInfo(), pagenum: page, filter: asked, after }
    const reply = accepted(await postasync(operation, question))
    const { pagecount = 1, notecount = 0 } = reply.result1 ?? {}
    return {
      rows: reply.result ?? [],
      // Behind a row, the pages are counted from there.
      isLast: (after ? 1 : page) >= Number(pagecount),
      taken() {
        list.count = Number(notecount) === 0 ? '' : String(notecount)
        if (waits(kind)) events.emit('refreshremind', {})
      },
    }
  })
  const list: WorkList = reactive({ kind, title, empty, count: '', filter: emptyFilter(), items })
  return list
}

const emptyFilter = (): WorkFilter => ({
  commitcode: '',
  verytype: ['', '', '', ''],
  readstate: [],
  range: ['', ''],
  des: '',
  title: '',
})

import type { OpReply } from '../reply'
import type { PrintTemplate } from '../wire/print'
import { post, type Params } from './way'

type Row = Record<string, unknown>

/** Their answers are pages of rows, which some servers send as text. */
const page = { plain: true } as const

export const listOperations = {
  sysrun_getvolistdata: post<Params, unknown>({
    calledBy: 'listdata',
    inAddress: ['typeid', 'listkey'],
    ...page,
  }),
  sysrun_getreferdata: post<Params, unknown>({ calledBy: 'referdata1', inAddress: ['typeid'], ...page }),
  referdata: post<{ query: string; where: string; reftype: string; limit: number }, unknown>(page),
  sysdesign_refercheck: post<
    { refertype: string; field: string; val: unknown; con: string; reffields: string },
    OpReply<Row[]>
  >(),
  sysrun_userdefdata: post<{
    start?: number
    limit?: number
    sort?: string
    formid: string
    dscode: string
    params: string
  }>(),

  // Prints and sheets
  sysrun_printmodeldata: post<
    { vo: string; listkey?: string; printkey?: string },
    OpReply<PrintTemplate[]>
  >(),
  /** The answer tells whether the server takes the rows of a page, too. */
  sysrun_saveprintvoucherkey: post<
    {
      formid?: string
      shownfields?: string
      columnwords?: string
      pagerows?: string
      listkey: string
      printkey: string
    },
    OpReply<'rows' | undefined>
  >(),
  Sysrun_savemddata: post<{ guid: string; cols?: string; data: string }>(),
  userdefexport: post<{ rescode: string }>(),
  userdefexportdown: post(),
}

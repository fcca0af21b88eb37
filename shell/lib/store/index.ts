import { device, type Row } from '@shell/device'
import { encode } from '../encoding'
import { baseurl } from '../request'
import { forget, store, stored } from '../storage'
import * as sqllist from './sqllist'
import type { StoreReply, Table, Values } from './sqllist'

export { sqllist }
export type { StoreReply, Table }

/** Opens the store for one piece of work and closes it again, one use after the other. */
export const useStore = <Data>(work: () => Promise<StoreReply<Data>>): Promise<StoreReply<Data>> =>
  device.database.inTurn(async () => {
    if (sqllist.isOpen()) await sqllist.closeSQL()
    const opened = await sqllist.openSqlite()
    if (!opened.bsuc) return opened
    try {
      return await work()
    } finally {
      await sqllist.closeSQL()
    }
  })

/** The newest rows first. */
export const getDataInfo = (table: Table, count = 10) =>
  useStore(async () => {
    const created = await prepare(table)
    return created.bsuc ? withPassword(table, await sqllist.pullSQL(table, count)) : created
  })

/** Inside the caller's own `useStore` the store is open already and stays so. */
export async function getDataInfo1(table: Table, conditions: Values, isInside = false) {
  const read = () => sqllist.pullSQL1(table, conditions)
  return withPassword(table, await (isInside ? read() : useStore(read)))
}

export async function clearTable(table: Table, conditions?: Values): Promise<StoreReply> {
  if (table === 'userInfo') forget('dentity')
  return useStore(() => sqllist.clearTable(table, conditions))
}

/** Puts one row in the place of all others: the user with the plain password, or the server with `remind`. */
export async function saveDataInfo(
  table: Table,
  values: { usercode?: string; password?: string; remind?: string },
): Promise<StoreReply> {
  const isUser = table === 'userInfo'
  const reply = await useStore(async () => {
    const created = await (isUser ? sqllist.userInfoSQL() : sqllist.urlInfoSQL())
    if (!created.bsuc) return created
    return sqllist.together(async () => {
      const cleared = await sqllist.clearTable(isUser ? 'userInfo' : 'urlInfo')
      if (!cleared.bsuc) return cleared
      if (isUser) return sqllist.addUserInformation({ id: '1', name: values.usercode })
      return sqllist.addUrlInformation({ id: '1', name: 'appurl', url: baseurl(), remind: values.remind })
    })
  })
  if (isUser && reply.bsuc) store('dentity', encode(values.password ?? ''))
  return reply
}

/** The first save makes `userInfo`. */
async function prepare(table: Table): Promise<StoreReply> {
  if (table === 'urlInfo') return sqllist.urlInfoSQL()
  return table === 'userFun' ? sqllist.myfunInfoSQL() : { bsuc: true, data: undefined }
}

/** The remembered password lies in the phone's secure storage. Readers find it in its column all the same. */
function withPassword(table: Table, reply: StoreReply<Row[]>): StoreReply<Row[]> {
  if (table !== 'userInfo' || !reply.bsuc) return reply
  return { bsuc: true, data: reply.data.map((row) => ({ ...row, dentity: stored('dentity') || null })) }
}

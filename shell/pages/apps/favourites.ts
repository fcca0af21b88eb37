import { clearTable, getDataInfo, sqllist, useStore, type StoreReply } from '@shell/lib/store'

/** The favourite functions live on the phone alone. The newest 20 count. */
export async function favouriteIds(): Promise<string[]> {
  const reply = await getDataInfo('userFun', 20)
  return reply.bsuc ? reply.data.map(({ id }) => String(id)) : []
}

/** One that has fallen behind the newest 20 comes to the front again. */
export const addFavourite = (id: string): Promise<StoreReply> =>
  useStore(async () => {
    const created = await sqllist.myfunInfoSQL()
    if (!created.bsuc) return created
    return sqllist.together(async () => {
      const cleared = await sqllist.clearTable('userFun', { id })
      return cleared.bsuc ? sqllist.addFunInformation({ id, name: id }) : cleared
    })
  })

export const removeFavourite = (id: string): Promise<StoreReply> => clearTable('userFun', { id })

/*
 * Gives where a connection's database lies: code "trade" becomes connections/trade.db.
 */
import { join } from 'node:path'

export const connectionFile = (dataFolder: string, code: string): string =>
  join(dataFolder, 'connections', `${code}.db`)

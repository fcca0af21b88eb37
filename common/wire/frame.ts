import type { OpReply } from '../reply'
import type { Waiting } from './waiting'

/** A function of the mobile menu; with children a sub-menu, or at the top a group of tiles. */
export interface Tile {
  id: string
  text: string
  imgurl?: string
  /** Empty for a function of the older mobile pages, which `funtype` and `funcode` name. */
  url?: string
  funtype?: string
  funcode?: string
  children?: Tile[]
}

/** A function that the platform's administrators wrote for the scripts of all screens. */
export interface PublicFunction {
  cfunname: string
  /** Parameter names, joined by ",". */
  cpara?: string | null
  cbody?: string | null
}

export interface WebMessage {
  id: string | number
  title: string
  msg: string
}

/** What has come for the user since they were told last. */
export type MessageReply = OpReply<{ icount?: number | string; msg?: WebMessage[]; waiting?: Waiting }>

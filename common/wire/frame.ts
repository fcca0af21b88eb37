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

/** An entry of the function menu: a module, a group or a function. */
export interface MenuNode {
  ccode: string
  cname?: string
  /** The function's page: relative to the server, a route of this client beginning with "#", or a whole address. */
  cpage?: string
  /** "newwin" opens a browser window, anything else a tab. */
  copentype?: string
  cparent?: string
  cpower?: string
  csort?: string
  icon?: string
  /** "1" for a favourite. */
  bfav?: string
  items?: MenuNode[]
}

/** A function that opens with the main frame. */
export interface StartFunction {
  menucode: string
  menuname: string
  page: string
  copentype?: string
}

export interface MenuReply extends OpReply<MenuNode[]> {
  result1?: StartFunction[]
  /** What the user opens often. */
  result2?: MenuNode[]
  /** Their favourites. */
  result3?: MenuNode[]
  /** The main-window script. */
  indexfun?: string
}

export interface FoundFunction {
  label: string
  /** Code, name and address joined by "~". */
  value: string
}

/** Functions of a module that stand together. */
export interface FunctionGroup {
  label: string
  items?: { label: string; value: string; url: string; type?: string }[]
}

export interface WebMessage {
  id: number | string
  title: string
  msg: string
}

/** What has come for the user. */
export interface News {
  /** How many messages are unread. */
  icount?: number | string
  /** Those that nobody has shown yet. */
  msg?: WebMessage[]
  waiting?: Waiting
}

/** A part of a picture that can be clicked. The click script gets the whole record. */
export interface PictureArea {
  shape: string
  /** Corners in the picture's own pixels: "x1 y1 x2 y2". */
  coord: string
  [more: string]: unknown
}

/** With the name of the picture. */
export interface ImageMenuReply extends OpReply<string> {
  result1?: PictureArea[]
}

/** With the business date. */
export interface DateReply extends OpReply<string> {
  /** "1": signing in takes a captcha. */
  result1?: unknown
  /** The table of translations. */
  result3?: unknown
}

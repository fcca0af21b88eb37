import type { ControlDescriptor } from '@common/design'

/** What one designer offers to be dragged onto its canvas. */
export interface Palette {
  groups: readonly PaletteGroup[]
  /** The search tells capitals from small letters, in the language that the titles are written in. */
  mindsCapitals?: boolean
}

export interface PaletteGroup {
  title: string
  /** What stands there, or asks the server for it. Nobody writes into these: a drop takes a copy. */
  entries: readonly ControlDescriptor[] | (() => Promise<ControlDescriptor[]>)
  /** "false": shown whatever is searched for. */
  isSearched?: false
  /** Two to a line, for titles of any length. */
  isWide?: boolean
  /** Entries show their titles alone. */
  isPlain?: boolean
  /** The group of lists that take its entries, where that is another than usual. */
  dragged?: string
  /** The address of an entry's picture, which it has in place of an icon. Such entries have a line each. */
  pictureOf?(entry: ControlDescriptor): string
}

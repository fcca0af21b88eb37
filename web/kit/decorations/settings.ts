export interface BorderLook {
  /** 1 to 13. */
  kind: number
  /** Mirrored: 4 and 5. */
  reverse?: boolean
  /** 11 alone has a title. */
  title?: string
}

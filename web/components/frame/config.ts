/** The stored record of a configured main frame. An empty or missing field takes its default. */
export interface FrameConfig {
  cssname?: string
  title?: string
  titlestyle?: string
  headerheight?: string
  theme?: string
  logomini?: string
  miniwidth?: string
  miniheight?: string
  logo?: string
  logowidth?: string
  logoheight?: string
  themesel?: Flag
  corpsel?: Flag
  hidemsg?: Flag
  hidesearch?: Flag
  hidehomepage?: Flag
  hidemywork?: Flag
  homeurl?: string
  loginurl?: string
  loadevent?: string
  exitevent?: string
  css?: string
}

/** Older records hold numbers and texts. */
export type Flag = boolean | number | string

/** A text of blanks counts as none. */
export function given(text: string | undefined): string {
  return text?.trim() ? text : ''
}

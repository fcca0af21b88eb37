/** A function of the script host that runs formulas on the server. */
export interface PlatformFunction {
  cfxcode: string
  cfxname: string
  parainfo?: string | readonly string[]
  des?: string
}

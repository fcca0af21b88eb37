export interface PrintTemplate extends Record<string, unknown> {
  keyid: string
  ccllname?: string
}

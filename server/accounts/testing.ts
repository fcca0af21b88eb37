import type { startTestServer } from '../testing'

export type Answer = Record<string, unknown> & { bsuc: boolean; msg: string; info: string; result: string }
export type Browser = InstanceType<ReturnType<typeof browsersOf>>

/** Browsers in which people sign in at a test server with this password. */
export function browsersOf({ cipher, ask }: ReturnType<typeof startTestServer>, password: string) {
  /** It keeps its cookies and, like the client, the session that a finished sign-in gave it. */
  return class Browser {
    token = cipher.encode('&')

    constructor(readonly cookies = new Map<string, string>()) {}

    /** What it sends by itself. */
    get cookie(): string {
      return [...this.cookies].map((pair) => pair.join('=')).join('; ')
    }

    async ask(name: string, values: Record<string, string> = {}, isLost = false): Promise<Answer> {
      const response = await ask(name, values, { cookie: this.cookie, token: this.token })
      if (!isLost) for (const { name: key, value } of response.cookies) this.cookies.set(key, value)
      return response.json()
    }

    signIn(code: string, more: Record<string, string> = {}, typed = password): Promise<Answer> {
      return this.ask('sysrun_login', { code, pwd: cipher.encode(typed), ddate: '2026/02/28', ...more })
    }

    keep(code: string, info: string): this {
      this.token = cipher.encode(`${code}&${info}`)
      return this
    }

    async user(): Promise<unknown> {
      const { result } = (await this.ask('sysrun_logininfo')) as { result?: { opercode?: string } }
      return result?.opercode
    }
  }
}

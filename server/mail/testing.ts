/*
 * Signs a person in on a test server and gives back helpers that act as them. Most go through
 * call, which asks for an operation by name and reads the JSON reply. Attaching and downloading
 * use app.inject instead, since one sends a form and the other has nothing but cookies.
 */
import type { MailMessage } from '../../common/wire/mail'
import type { startTestServer } from '../testing'

/**
 * The result types are claims of the caller: nothing checks them when a test runs.
 */
interface Reply<Result> {
  bsuc: boolean
  msg: string
  result: Result
  result1: { id: string; cfilename: string }[]
}

/** A person who writes mails on a test server. */
export function mailUser({ app, ask, cipher, signIn }: ReturnType<typeof startTestServer>, person: string) {
  const headers = signIn(person)

  const call = async <Result = undefined>(name: string, values: Record<string, string> = {}) =>
    (await ask(name, values, headers)).json<Reply<Result>>()

  // Gets a fresh id each time, and fields in more win over the defaults.
  const mail = (more: Partial<MailMessage>): MailMessage => ({
    mailfrom: '',
    mailto: '',
    mailcc: '',
    title: '报价',
    content: '<p>您好</p>',
    id: crypto.randomUUID(),
    innermail: '1',
    ...more,
  })

  return {
    headers,
    call,
    mail,

    /** The rows of a folder: "myrec", "mysent", "mydraft" or "mydel". */
    list: async <Row = Record<string, string>>(folder: string) => (await call<Row[]>(folder)).result,

    write: <Result = undefined>(
      name: 'sendmail' | 'savemail',
      written: MailMessage,
      more: Partial<Record<'savetype' | 'editkey' | 'basekey' | 'files', string>> = {},
    ) => call<Result>(name, { data: JSON.stringify(written), savetype: '', ...more }),

    async attach(key: string, name: string, content: string | Buffer<ArrayBuffer> = name) {
      const place = Object.entries({ key, vo: 'mail', attclass: '01' })
      // The values are encoded with the server's cipher first and then for the URL, while atttype
      // goes along plain.
      const query = place.map(([field, value]) => `${field}=${encodeURIComponent(cipher.encode(value))}`)
      const form = new FormData()
      form.set('file', new Blob([content]))
      form.set('filename', name)
      // Serves to turn the form into bytes. The boundary between its parts is made up here, so the
      // content-type header has to come from this same object.
      const body = new Response(form)
      const answer = await app.inject({
        method: 'POST',
        url: `/plat/sysrun_savefile?${query.join('&')}&atttype=mail`,
        headers: { ...headers, 'content-type': body.headers.get('content-type') ?? '' },
        payload: Buffer.from(await body.arrayBuffer()),
      })
      return answer.json<Reply<{ fileid: string }[]>>()
    },

    /** The names of the attachments under a key. */
    async files(key: string) {
      const { result, msg } = await call<{ filename: string }[]>('sysrun_getfiles', {
        vo: 'mail',
        key,
        attclass: '01',
      })
      // A reply without a result gives its message instead, so a test can check a refusal with the
      // same call.
      return result ? result.map(({ filename }) => filename) : msg
    },

    /** In a window of its own, which has nothing but the cookie. */
    async download(id: string) {
      // Asks for the login info just for the cookies that come with the answer. The download then
      // goes without the signed-in headers.
      const { cookies } = await ask('sysrun_logininfo', {}, headers)
      const own = Object.fromEntries(cookies.map(({ name, value }) => [name, value]))
      return app.inject({ url: `/mail/downatt?attid=${id}`, cookies: own })
    },
  }
}

/*
 * Plays the app for the tests: builds its requests and gives back the parsed answers. The cookies
 * that an answer sets go along with the next request, so a sign-in holds for whatever the same
 * phone asks later. Passwords and user names travel encoded with the test server's own `cipher`.
 */
import { timeOf } from '../core/dates'
import type { startTestServer } from '../testing'

/**
 * The parsed JSON is taken for this type without a check, so a field that an operation does not
 * send is undefined.
 */
interface Answer {
  bsuc: boolean
  msg: string
  result: unknown
  result1: unknown
  data: Record<string, string>
  info: string
}

/** A phone with the app: it keeps its cookies, and sends no header that names a session. */
export function createPhone(
  { app, ask, cipher }: ReturnType<typeof startTestServer>,
  now = () => new Date(),
) {
  const cookies = new Map<string, string>()
  const headers = () => ({ cookie: [...cookies].map((pair) => pair.join('=')).join('; ') })

  const phone = {
    headers,

    async ask(name: string, values: Record<string, string> = {}): Promise<Answer> {
      const response = await ask(name, values, headers())
      // Expiry is not looked at: a cookie stays, with the value it was last given.
      for (const { name: key, value } of response.cookies) cookies.set(key, value)
      return response.json()
    },

    signIn: (code: string, password: string, more: Record<string, string> = {}): Promise<Answer> =>
      phone.ask('sysrun_login', {
        ...{ code, pwd: cipher.encode(password), fromportal: '1', usrtype: 'all' },
        ...more,
      }),

    /** What the app names its user with, made for an address. */
    userinfo: (code: string, password: string, ...session: string[]): string =>
      encodeURIComponent(
        cipher.encode(
          [code, cipher.encode(password), timeOf(now()).replaceAll('-', '/'), ...session].join('&'),
        ),
      ),

    /** The app names each photo. */
    async takePhoto(key: string, person: string, photo = 'photo'): Promise<Answer> {
      // The body is put together by hand, with `B` as its boundary. Fields made here are encoded;
      // `uploadid` and the file below go as plain text.
      const field = (name: string, value: string) =>
        `--B\r\nContent-Disposition: form-data; name="${name}"\r\n\r\n${cipher.encode(value)}\r\n`
      const name = `--B\r\nContent-Disposition: form-data; name="uploadid"\r\n\r\n${key} ${photo}\r\n`
      const file = `--B\r\nContent-Disposition: form-data; name="file"; filename="a.jpg"\r\n\r\n${photo}\r\n--B--\r\n`
      const owner = encodeURIComponent(cipher.encode('bs_location'))
      const response = await app.inject({
        method: 'POST',
        url: `/sysplat/dataget/data.ashx?type=sysrun_savefile&typeid=&vo=${owner}`,
        headers: { ...headers(), 'content-type': 'multipart/form-data; boundary=B' },
        payload: field('attclass', '01') + field('key', key) + field('usercode', person) + name + file,
      })
      return response.json()
    },
  }
  return phone
}

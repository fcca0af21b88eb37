import { shallowRef, watch } from 'vue'
import { device } from '@shell/device'
import { companyTime } from '@shell/lib/company-time'
import { isConnected } from '@shell/lib/connection'
import { baseurl } from '@shell/lib/server'
import { canAsk } from '@shell/lib/sign-in'
import { stored } from '@shell/lib/storage'

interface Unsent {
  /** The base address of the server that it is for. */
  server: string
  /** Since when it waits, by the company's clock: "yyyy/MM/dd hh:mm:ss". */
  time: string
}

interface Kind<Entry> {
  /** Where the entries are stored. */
  place: string
  idOf(entry: Entry): string
  userOf(entry: Entry): string
  /** What the copies of its files are called on the phone. */
  filesOf(entry: Entry): string[]
}

/** Its user may never come back to this phone. */
const longestKept = 30 * 24 * 3_600_000

/** What the phone keeps, with copies of its files, until the server has it. Each user sees their own. */
export function createOutbox<Entry extends Unsent>({ place, idOf, userOf, filesOf }: Kind<Entry>) {
  const unsent = shallowRef(read())
  // Another page of the app may have sent some.
  device.storage.onChange(() => (unsent.value = read()))

  function read(): Entry[] {
    try {
      return JSON.parse(device.storage.secure.get(place) || '[]') as Entry[]
    } catch {
      return []
    }
  }

  function write(entries: Entry[]): void {
    device.storage.secure.set(place, JSON.stringify(entries))
    unsent.value = entries
  }

  const isOwn = (entry: Entry) => entry.server === baseurl() && userOf(entry) === stored('usercode')
  const without = (entry: Entry) => read().filter((other) => idOf(other) !== idOf(entry))

  async function drop(entry: Entry): Promise<void> {
    write(without(entry))
    await Promise.all(filesOf(entry).map((name) => device.files.drop(name))).catch(console.warn)
  }

  return {
    isOwn,
    drop,
    /** Those of the signed-in user, the oldest first. Follows every change. */
    own: (): Entry[] => unsent.value.filter(isOwn),
    has: (entry: Entry): boolean => read().some((other) => idOf(other) === idOf(entry)),

    async keep(entry: Entry, paths: string[]): Promise<void> {
      await Promise.all(filesOf(entry).map((name, index) => device.files.keep(name, paths[index] ?? '')))
      write([...without(entry), entry])
    },

    /** Notes what has changed, unless another page of the app has sent it meanwhile. */
    update: (entry: Entry): void =>
      write(read().map((other) => (idOf(other) === idOf(entry) ? entry : other))),

    /** New paths of the files. Whoever asks releases them. */
    async findFiles(entry: Entry): Promise<string[]> {
      const paths = await Promise.all(filesOf(entry).map((name) => device.files.findKept(name)))
      return paths.filter((path) => path !== undefined)
    },

    dropOld(): void {
      const oldest = companyTime().getTime() - longestKept
      for (const entry of read()) if (new Date(entry.time).getTime() < oldest) void drop(entry)
    },
  }
}

const pause = 10_000

/**
 * From now on, sends what waits whenever the server can be reached and a user is signed in. `send` is false when nobody
 * has decided on the entry yet.
 */
export function keepSending<Entry>(waiting: () => Entry[], send: (entry: Entry) => Promise<boolean>): void {
  let isSending = false
  let failures = 0
  let nextTry = 0

  async function sendWaiting(): Promise<void> {
    const now = device.clock.now().getTime()
    if (isSending || now < nextTry || !isConnected.value || !canAsk()) return
    isSending = true
    try {
      for (const entry of waiting()) {
        if (!isConnected.value) break
        // A server that can be reached and decides nothing would get the same files over and over.
        failures = (await send(entry)) ? 0 : failures + 1
        nextTry = now + failures * pause
      }
    } finally {
      isSending = false
    }
  }

  watch(isConnected, () => void sendWaiting())
  device.clock.every(pause, () => void sendWaiting())
  void sendWaiting()
}

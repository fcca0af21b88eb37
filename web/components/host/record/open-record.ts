import { effectScope, markRaw, type EffectScope } from 'vue'
import type { TaskSettings } from '@common/wire/approval'
import { uuid } from '@/lib/format/keys'
import type { newTries } from '@/lib/request/tries'
import type { BodyRow, FormRecord, Host, Row } from '../host'
import type { SentFile } from './uploads'

/**
 * What an edit, and those before it that became its draft, have sent in saves that got no answer. The server may have
 * stored it, so the next save takes all of it along, changed back or not.
 */
export interface Unanswered {
  /** The edits that sent it, each with its last attempt: those before the last one have become drafts. 0 is none. */
  edits: Record<string, number>
  /** Fields of the head that held something. */
  fields: string[]
  /** The keys of stored lines that were changed or deleted, by body. */
  lines: Record<string, string[]>
}

export const noUnanswered = (): Unanswered => ({ edits: {}, fields: [], lines: {} })

export interface AddedFile {
  fileid: string
  name: string
  /** Under which it is filed: for a class of files that of the record. */
  key: string
}

/** What has been done to the files of a record. */
export interface FileEdits {
  /** The ids of those that the user has removed from their classes, which the next save takes away. */
  removed: string[]
  /** Those that have come. A stored record has them at once, so whoever removes one again waits for no save. */
  added: AddedFile[]
  /** Those on their way to the server, and those that did not get there. */
  sending: SentFile[]
}

export const noFileEdits = (removed: string[] = []): FileEdits => ({ removed, added: [], sending: [] })

/**
 * One record that a page has opened, be it a new one, and what belongs to it and its next save. The record that comes after
 * it, or again, is another object: whoever works late goes on with the one that it began with.
 */
export interface OpenRecord {
  data: FormRecord
  /** The same after it was only read again: whoever is at work on it goes on. */
  readonly identity: symbol
  /** The rows of all its bodies at the last look, to know their copies by. */
  lines: ReadonlySet<BodyRow>
  /** Names its saves, so that the server knows one that comes again. */
  readonly editkey: string
  /** Somebody has begun to enter or change it. */
  isEdited: boolean
  /** The record shown before the user began to enter or change one. */
  oldkeyid: string
  /** The draft that it came from or was last stored as. */
  mytmpkeyid: string
  /** Names what is stored as its draft; not there until something is. */
  drafttries: ReturnType<typeof newTries> | undefined
  /** What that draft holds, as `bodiesNow` gives the lines. */
  drafttext: string
  /** What saves have sent that got no answer. */
  unanswered: Unanswered
  /** Rows deleted since it came, by body. */
  bodydeldata: Record<string, BodyRow[]>
  /** What was done to its files since it came. */
  fileedits: FileEdits
  /** The head and the rows of each body as they were when the edit began. */
  headbefore: Row
  rowsbefore: Record<string, BodyRow[]>
  /** It was saved but could not be loaded again: it has to be before anybody edits it. */
  outdated: boolean
  /** When the page got it from the server, in milliseconds. */
  storedsince: number
  /** Its head as it came then. Scripts may have written into it since. */
  storedhead: Row
  /** It has a flow version. */
  haveflow: boolean
  /** The user's approval task on it, by the server's number, and what the step allows. */
  taskid: string
  approvetype: string
  nodeid: string
  approveset: TaskSettings
  /** Ends when another record comes, and with it the watches of its fields. */
  scope: EffectScope
}

const ownNames = ['identity', 'lines', 'isEdited', 'drafttext', 'scope'] as const

type Name = Exclude<keyof OpenRecord, (typeof ownNames)[number]>

/**
 * By these names scripts know what belongs to the record on the page, and may set it. Our own code writes into the record
 * that it means.
 */
export type RecordMembers = Readonly<Omit<Pick<OpenRecord, Name>, 'data'>> & Pick<OpenRecord, 'data'>

export const openRecord = (start: Partial<OpenRecord> = {}): OpenRecord => ({
  data: { keyid: '', vofileid: '', zolva_approve_urgent: '0' },
  identity: Symbol(),
  lines: new Set(),
  editkey: uuid(),
  isEdited: false,
  oldkeyid: '',
  mytmpkeyid: '',
  drafttries: undefined,
  drafttext: '',
  unanswered: noUnanswered(),
  bodydeldata: {},
  fileedits: noFileEdits(),
  headbefore: {},
  rowsbefore: {},
  outdated: false,
  storedsince: Date.now(),
  storedhead: {},
  haveflow: false,
  approvetype: '',
  nodeid: '',
  taskid: '',
  approveset: {},
  scope: markRaw(effectScope(true)),
  ...start,
})

/** Has a host give these names of whichever record is on the page. */
export function nameRecord(host: Pick<Host, 'record'>): void {
  const own: readonly string[] = ownNames
  for (const name of Object.keys(host.record)) {
    if (own.includes(name)) continue
    Object.defineProperty(host, name, {
      configurable: true,
      enumerable: true,
      get(this: Host): unknown {
        return Reflect.get(this.record, name)
      },
      set(this: Host, value: unknown) {
        Reflect.set(this.record, name, value)
      },
    })
  }
}

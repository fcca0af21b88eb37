import { toRaw } from 'vue'

/** What a form, or a page of the older kind, tells of its record. */
export interface RecordHost {
  data?: { keyid?: unknown }
  vostate?: string
  /** False when closing the form needs no question. */
  saveWarning?: boolean
  /** False until the form can be drawn. */
  visible?: boolean
  /** Whether a form still shows what it was opened for, which a new one would show, too. */
  isAsOpened?(): boolean
  /** The host that opened this one in a dialog. */
  parent?: RecordHost | null
  /** Whether something was entered that is not stored; what doesn't say so may always have been. */
  hasEntries?(next?: string, isAppAsking?: boolean): boolean
  /** It is no form, but written beside its parent's record, and goes when another one comes. */
  isNote?: boolean
}

/** Whether a form is being filled in. Forms may opt out of the question, which some screens overrule. */
export function isUnsaved(host: RecordHost, asksAlways = false): boolean {
  return (host.vostate === 'add' || host.vostate === 'edit') && (asksAlways || host.saveWarning !== false)
}

declare global {
  interface Window {
    /** The user has been asked about this page's unsaved data and lets it go. */
    unsavedGivenUp?: boolean
    /** Forms inside its form, also those that it doesn't show now. */
    innerForms?: Set<InnerForm>
    /** What its user has begun and would lose with it; `holdPage` notes it. */
    begun?: { underWay: number; failedAt: number }
  }
}

type InnerForm = () => RecordHost | undefined

/** For a form inside another one, which goes with it; the returned function ends that. */
export function standInside(form: InnerForm): () => void {
  const forms = (window.innerForms ??= new Set())
  forms.add(form)
  return () => forms.delete(form)
}

/**
 * Has the browser ask before it closes or reloads the page, if something would be lost by then; the returned function
 * ends that.
 */
export function askBeforeUnload(wouldLose = () => true): () => void {
  const ask = (event: BeforeUnloadEvent) => {
    if (!window.unsavedGivenUp && wouldLose()) event.preventDefault()
  }
  window.addEventListener('beforeunload', ask)
  return () => window.removeEventListener('beforeunload', ask)
}

/**
 * Keeps the page for what its user has begun, such as a submission, until the returned function is called. Whoever was
 * about to leave goes then, but for `hasFailed`: there is something to read first.
 */
export function holdPage(): (hasFailed?: boolean) => void {
  const begun = (window.begun ??= { underWay: 0, failedAt: 0 })
  const letUnload = askBeforeUnload()
  begun.underWay++
  let isHeld = true
  return (hasFailed = false) => {
    if (!isHeld) return
    isHeld = false
    letUnload()
    if (hasFailed) begun.failedAt = Date.now()
    // What it has told the pages around goes first.
    setTimeout(() => begun.underWay--)
  }
}

/** For a page that is left at once, after its user was asked: the browser does not ask again. */
export function giveUpUnsaved(page: Window | null | undefined): void {
  if (!page) return
  try {
    page.unsavedGivenUp = true
  } catch {
    // A page of another origin asks for itself.
  }
  for (let place = 0; place < page.length; place++) giveUpUnsaved(page[place])
}

/** Whether the page, or one in its inline frames, holds unsaved data, or what its user has begun. */
export function holdsUnsaved(page: Window | null | undefined, asksAlways = false): boolean {
  return holdsHost(page, (host) => isUnsaved(host, asksAlways))
}

/** The same, but a form that is open for entries and has none holds nothing. */
export function holdsEntries(page: Window | null | undefined, isAppAsking = false): boolean {
  return holdsHost(page, (host) => wouldLose(host, isAppAsking))
}

/** Whether the page, loaded again, would show something else than its user has come to, such as a record just saved. */
export function hasGoneOn(page: Window): boolean {
  return recordHosts(page).some((host) => host.isAsOpened?.() === false)
}

/** Whether something that was entered into a form goes with it. */
export function wouldLose(host: RecordHost, isAppAsking = false): boolean {
  return isUnsaved(host) && (host.hasEntries?.('', isAppAsking) ?? true)
}

/** Whether something that its user has begun is under way on the page, or on one in its inline frames. */
export function isUnderWay(page: Window | null | undefined): boolean {
  return isAnyPage(page, ({ begun }) => Boolean(begun?.underWay))
}

/** The same, or it is covered while it works: what is unsaved may be stored in a moment. */
export function isAtWork(page: Window): boolean {
  return isUnderWay(page) || isAnyPage(page, ({ openMasks }) => Boolean(openMasks?.length))
}

/** Whether something that was begun has failed since, so that there is something to read. */
export function hasFailedSince(page: Window, time: number): boolean {
  return isAnyPage(page, ({ begun }) => (begun?.failedAt ?? 0) >= time)
}

/** Looks at the form of the page's newest dialog and at all below it. */
function holdsHost(page: Window | null | undefined, isMeant: (host: RecordHost) => boolean): boolean {
  return isUnderWay(page) || isAnyPage(page, (one) => recordHosts(one).some(isMeant))
}

/** Asks the page and those in its inline frames. One of another origin keeps its data to itself and has none here. */
function isAnyPage(page: Window | null | undefined, isMeant: (page: Window) => boolean): boolean {
  if (!page) return false
  try {
    if (isMeant(page)) return true
  } catch {
    // Its inline frames may be of this origin again.
  }
  return Array.from({ length: page.length }, (_, place) => page[place]).some((inner) =>
    isAnyPage(inner, isMeant),
  )
}

/** Whether something unsaved was written beside the form's record. */
export function hasNotes(host: RecordHost): boolean {
  return recordHosts(window).some((note) => note.isNote && toRaw(note.parent) === toRaw(host))
}

/** Whether unsaved data goes with a form or page: its own, or that of forms inside it. */
export function losesUnsaved(host: RecordHost, asksAlways = false): boolean {
  const lost = recordHosts(window).filter((form) => standsIn(form, host))
  return [host, ...lost].some((form) => isUnsaved(form, asksAlways))
}

function standsIn(form: RecordHost | null | undefined, host: RecordHost): boolean {
  return Boolean(form) && (toRaw(form) === toRaw(host) || standsIn(form?.parent, host))
}

function recordHosts(page: Window & { voucher?: RecordHost }): RecordHost[] {
  const hosts = new Set<RecordHost>()
  if (page.voucher) hosts.add(page.voucher)
  let host = page.activehost as RecordHost | null | undefined
  while (host && !hosts.has(host)) {
    hosts.add(host)
    host = host.parent
  }
  const inner = Array.from(page.innerForms ?? [], (form) => form())
  return [...hosts, ...inner.filter((form) => form !== undefined)]
}

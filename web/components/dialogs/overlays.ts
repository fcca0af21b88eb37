import { nextTick } from 'vue'
import { backEntry, type BackEntry } from '@/lib/back-entry'
import { tellFailure } from '@/lib/tell-failure'
import { holdsUnsaved, isUnderWay, losesUnsaved, type RecordHost } from '@/lib/unsaved'
import { mayGo } from '@/lib/unsaved-work'
import { askedFor } from './asked-for'
import type { FormParameters } from './dialogs'

/** A dialog or a drawer of a host. It stays after it closes and is used again when the same id opens. */
export interface Overlay {
  id: string
  name: string
  /** A new value builds the content afresh. */
  key: number
  visible: boolean
  /** A page shown in an inline frame. */
  src?: string
  formpara: FormParameters
  /** What it was opened for last. Scripts may use the object again that they have given as `formpara`. */
  asked?: string
}

/** What stands in an overlay: a form that tells of its record, or an inline frame. */
export type OverlayView = RecordHost | HTMLIFrameElement

/** Where dialogs and drawers differ. */
export interface OverlayKind<Entry extends Overlay> {
  /** By the id of their overlay; they enter themselves when they are there. A closed overlay keeps its view. */
  views: Map<string, OverlayView>
  /** Asked before the user closes one; false or 0 keeps it open. */
  beforeClose(entry: Entry): unknown
  closing?(): void
  closed(entry: Entry): void
}

export interface OverlayRules {
  /** Unsaved forms that opted out of the question are asked about too. */
  asksAlways: boolean
  /** The host never becomes the page's `activehost`. */
  staysPassive?: boolean
  /** Hides one when what a script has asked for before allows it. */
  whenSaved?: (view: OverlayView | undefined, hide: () => void) => void
  /** What the host puts right when one has closed, its page's title for instance. */
  afterClose?: () => void
}

/**
 * Opens and closes what lies over a host's page. When one has closed, the form in the newest that is still open is the
 * page's `activehost`, or else the host.
 */
export function createOverlays(host: object, rules: OverlayRules) {
  const backEntries = new Map<Overlay, BackEntry>()
  /** The open ones, the newest last, with what tells their view. */
  const open = new Map<Overlay, () => OverlayView | undefined>()

  function activeHost(): object | undefined {
    const view = [...open.values()].at(-1)?.()
    if (view && !isFrame(view)) return view
    return rules.staysPassive ? undefined : host
  }

  return function overlays<Entry extends Overlay>(kind: OverlayKind<Entry>) {
    /** Those whose user has let go what was entered there. */
    const givenUp = new WeakSet<OverlayView>()
    /** Those of the open ones that their users are about to close. */
    const leaving = new WeakSet<() => unknown>()

    function show(entry: Entry): void {
      const wasOpen = entry.visible
      entry.visible = true
      entry.asked = askedFor(entry.formpara)
      open.delete(entry)
      open.set(entry, () => kind.views.get(entry.id))
      const view = kind.views.get(entry.id)
      // A form that loads does it by itself.
      if (view && !isFrame(view)) window.activehost = view
      if (wasOpen) return
      // The phone's Back button closes the newest one, of whatever host.
      const closer = backEntry(
        () => hide(entry),
        () => mayDrop(entry),
      )
      backEntries.set(entry, closer)
    }

    function hide(entry: Entry): void {
      const hideIt = () => hideNow(entry)
      if (rules.whenSaved) rules.whenSaved(kind.views.get(entry.id), hideIt)
      else hideIt()
    }

    function hideNow(entry: Entry): void {
      if (!entry.visible) return
      if (!isKept(entry)) kind.views.delete(entry.id)
      entry.visible = false
      open.delete(entry)
      kind.closing?.()
      backEntries.get(entry)?.remove()
      backEntries.delete(entry)
      // The same one may open again at once, with other hooks.
      const closed = { ...entry }
      void nextTick(() => {
        window.activehost = activeHost()
        rules.afterClose?.()
        kind.closed(closed)
      })
    }

    function holdsData({ id }: Entry): boolean {
      const view = kind.views.get(id)
      if (!view) return false
      return isFrame(view)
        ? holdsUnsaved(view.contentWindow, rules.asksAlways)
        : losesUnsaved(view, rules.asksAlways)
    }

    /**
     * Whether what it shows stays when it closes. A form that never came to stand is tried again the next time. What
     * was given up in an inline page goes with it: the pages around look for unsaved data in every inline frame.
     */
    function isKept(entry: Entry): boolean {
      const view = kind.views.get(entry.id)
      return (
        view !== undefined &&
        (isFrame(view) ? isUnderWay(view.contentWindow) || !holdsData(entry) : view.visible !== false)
      )
    }

    async function mayDrop(entry: Entry): Promise<boolean> {
      if (!holdsData(entry)) return true
      const view = kind.views.get(entry.id)
      const page = (isFrame(view) && view.contentWindow) || window
      const isFree = await mayGo([page], () => holdsData(entry), '数据未保存，确认关闭吗？', isUnderWay)
      if (isFree && view) givenUp.add(view)
      return isFree
    }

    /** Asks about unsaved data first and its opener then. */
    async function mayLeave(entry: Entry): Promise<boolean> {
      if (!(await mayDrop(entry))) return false
      try {
        const answer = await kind.beforeClose(entry)
        return answer !== false && answer !== 0
      } catch (error) {
        console.error(error)
        tellFailure(error)
        return false
      }
    }

    /** Calls `done` when one may close as its user wants. Until that is known, further tries are the same one. */
    async function guard(entry: Entry | undefined, done?: () => void): Promise<void> {
      if (!entry) return done?.()
      const opening = open.get(entry)
      if (opening && leaving.has(opening)) return
      if (opening) leaving.add(opening)
      const isFree = await mayLeave(entry)
      if (opening) leaving.delete(opening)
      // It may have opened again for something else meanwhile.
      const isSame = !open.has(entry) || open.get(entry) === opening
      if (isFree && isSame) done?.()
    }

    /** Builds the content afresh. */
    function rebuild(entry: Entry): void {
      kind.views.delete(entry.id)
      entry.key++
    }

    /** Whether one shows something else than what it is asked for now, and would pass for that. */
    function showsOther(entry: Entry, wanted: FormParameters): boolean {
      if (entry.asked !== askedFor(wanted)) return true
      const view = kind.views.get(entry.id)
      if (!view || isFrame(view)) return false
      return view.isAsOpened?.() === false || (!entry.visible && givenUp.has(view) && holdsData(entry))
    }

    /**
     * Opens one again. What it is built afresh for may take the place of what the user is filling in there. `take` learns
     * whether it is.
     */
    function reopen(
      entry: Entry,
      wanted: FormParameters,
      isAsked: boolean,
      take: (isAfresh: boolean) => void,
    ): void {
      const isAfresh = isAsked || showsOther(entry, wanted)
      const open = () => {
        if (isAfresh) rebuild(entry)
        take(isAfresh)
        show(entry)
      }
      if (!isAfresh || !entry.visible || !holdsData(entry)) return open()
      void mayDrop(entry).then((isFree) => {
        if (isFree) open()
        // It is the active one again: whoever leaves the page is asked about what stands there.
        else if (entry.visible) show(entry)
      })
    }

    return { show, hide, guard, reopen }
  }
}

function isFrame(view: OverlayView | undefined): view is HTMLIFrameElement {
  return view instanceof HTMLIFrameElement
}

export type MakeOverlays = ReturnType<typeof createOverlays>

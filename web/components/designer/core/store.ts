import { toRaw } from 'vue'
import { renameDataSet, type Renaming } from '@common/data-set-names'
import type { FormDesign } from '@common/design'
import type { Sends } from '@common/operations'
import { isRefused } from '@common/reply'
import type { DesignReply, FollowedDesign } from '@common/wire/stored-design'
import type { HostFeature } from '@/components/host'
import { asMarkup } from '@/kit/escape'
import { finishTyping } from '@/kit/keyboard-hold'
import { withBusy } from '@/lib/busy'
import { copyObject } from '@/lib/format/text'
import { frameAround } from '@/lib/frame-host'
import { alertBox, toast } from '@/lib/messages'
import { setPageTitle } from '@/lib/page/title'
import { failureText, TransportError } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import { isProduc } from '@/lib/server'
import { askUser, takeUser } from '@/lib/session'
import { tellFailure } from '@/lib/tell-failure'
import { getLang } from '@/lib/translation'
import { guardUnsaved } from '@/lib/unsaved-work'
import type { ButtonStates } from './button-states'
import type { DesignerMembers } from './designer'
import { gapsIn } from './gaps'
import type { DesignerKind, DesignStorage } from './kind'
import { lostSourcesText } from './lost-sources'
import { lostUses, type StoredDesign } from './lost-uses'
import { readText } from './read-text'
import { recordGaps } from './record-gaps'
import { stampedSaves } from './stamped-saves'
import { confirmOverwrite } from './stored-document'
import { gapTeller } from './tell-gaps'
import { unsetSourcesText } from './unset-sources'
import { findUnstored, textAbout, unstoredText } from './unstored-fields'

export interface DesignStore {
  /** "new": nobody has stored the design yet; "failed": what is stored could not be read, and a save would replace it. */
  loadState: 'loading' | 'new' | 'ok' | 'failed'
  loadFault: string
  /** Another designer who has reserved the design; the server refuses saves meanwhile. */
  holder: string
  isSaving: boolean
  openDesign(): Promise<void>
  /** Saves the design with its button states. */
  Jsonclick(): Promise<void>
  /** Shows what the design lacks, in place of what was lacking before; empty texts tell nothing. */
  tellGaps(texts: readonly string[]): void
  /** The controls name a data set by its new code. Servers may have done the same to what is stored, and say so. */
  followDataSet(renaming: Renaming, stored?: FollowedDesign): void
}

/** Ends a load of which nothing is to be said: the page is being left. */
class Left extends Error {}

export const designStore =
  (kind: DesignerKind): HostFeature<DesignStore, DesignerMembers & ButtonStates> =>
  (host) => {
    /** The main frame opened the tab before the design had a title. */
    let tabNeedsName = false
    /** The buttons that were stored with "权限控制". */
    let guarded: readonly string[] = []
    /** The design as it was stored. */
    let former: StoredDesign | undefined
    /** "保存" was pressed during a save, after more had been edited. */
    let isAskedAgain = false
    guardUnsaved(() => host.isUnsaved || host.isSaving)
    const { storage } = kind
    const busily = kind.hasMask ? withBusy : withoutMask

    const askDesign = () =>
      callOperation(storage.load, {
        formid: host.formid,
        design: isProduc() ? '0' : '1',
        ...storage.question,
      })

    async function load(): Promise<void> {
      // Both requests are out together; the answer about the user counts first.
      const design = askDesign()
      design.catch(() => undefined)
      const isSignedIn = takeUser(host, await askUser())
      if (isProduc() && !isSignedIn) refuse()
      const reply = accepted(await design)
      if (!host.scope.active) throw new Left()
      take(reply)
    }

    function refuse(): never {
      host.options.go('/err')
      throw new Left()
    }

    function take({ result, holder = '', ...reply }: DesignReply): void {
      if (result === 'forbidden') {
        if (isProduc()) refuse()
        throw new Error('无权限')
      }
      if (reply.kind && reply.kind !== storage.kind)
        throw new Error('该编号属于另一类设计，请从设计列表中打开')
      const { formcontrols, btnstatus } = storage.texts(result)
      // A design that nobody has saved yet is an empty text, and doesn't just lack.
      if (result === undefined || (result && formcontrols === undefined)) throw new TransportError('garbled')
      const stored = readText<Partial<FormDesign>>(formcontrols)
      const takeStates = host.readStates(btnstatus)
      if (stored && !Array.isArray(stored.list)) throw new Error('设计内容无法识别')

      const design = (stored ?? kind.newDesign()) as FormDesign
      design.form ??= {}
      kind.completeSettings(design.form)
      host.controls = design
      host.selected = null
      takeStates()
      guarded = guardedIn(host).map(({ target }) => target)
      former = stored && copied(host)
      host.holder = holder
      host.isUnsaved = false
      host.loadState = stored ? 'ok' : 'new'
      saves.loaded({ stamp: reply.stamp })
      tabNeedsName = !stored
      if (kind.titleStart && design.form.title) void setPageTitle(kind.titleStart + design.form.title)
    }

    /** What is being saved. */
    let values: Sends<DesignStorage['save']> = { formid: '', formctl: '' }
    const saves = stampedSaves({
      busily,
      write: (_text, stamp) => callOperation(storage.save, { ...values, ...stamp }),
    })

    /** Gives whether it is stored; why not, the user has read. */
    async function save(): Promise<boolean> {
      const wasUnsaved = host.isUnsaved
      // What is edited from here on is not in the request.
      host.isUnsaved = false
      isAskedAgain = false
      const { controls, formid } = toRaw(host)
      const formctl = JSON.stringify(controls)
      const sent = copied(host)
      values = { formid, formctl, ...storage.fields(controls.form, host.statesText()) }
      const reply = await saves.save(formctl)
      if (reply && !isRefused(reply)) {
        host.loadState = 'ok'
        const { title } = host.controls.form
        if (tabNeedsName && title) frameAround()?.nameTab?.(window, title)
        toast.done('保存成功')
        tellGuarded()
        tellLostUses(sent)
        const tell = () =>
          host.tellGaps([
            getLang(reply.notice ?? ''),
            unstoredText(findUnstored(host.controls.list, host.DataSource)),
            ...recordGaps(host),
            ...lostSourcesText(host),
            unsetSourcesText(host),
            ...gapsIn(host.controls, host.DataSource, kind.renderers),
          ])
        tell()
        void host.readDataSets().then((areNew) => areNew && tell(), console.warn)
        return true
      }
      host.isUnsaved ||= wasUnsaved
      // Without a session the user is asked to sign in again.
      if (reply && !reply.nosession) await alertBox(reply.msg ?? '')
      return false
    }

    /** Rights go by names: a button that is new or renamed has none yet. */
    function tellGuarded(): void {
      const now = guardedIn(host)
      const added = now.filter(({ target }) => !guarded.includes(target))
      guarded = now.map(({ target }) => target)
      const text = '按钮 {0} 只有分到权限的人才能使用，请确认已在“按钮权限分配”中分配'
      const told = textAbout(
        text,
        added.map(({ target, targettext }) => targettext || target),
      )
      if (told) toast.note(asMarkup(told), 6000)
    }

    /** Each loss once. */
    function tellLostUses(sent: StoredDesign): void {
      if (!host.datasource) return
      const told = former ? lostUses(former, host) : []
      former = sent
      for (const text of told) toast.warning(asMarkup(text), 6000)
    }

    return {
      loadState: 'loading',
      loadFault: '',
      holder: '',
      isSaving: false,

      async openDesign() {
        host.loadState = 'loading'
        document.title = kind.windowTitle
        if (kind.hasStyles) void host.loadCss()
        await busily('数据加载中...', () =>
          load().catch((error: unknown) => {
            if (error instanceof Left || !host.scope.active) return
            console.error(error)
            host.loadFault = failureText(error)
            host.loadState = 'failed'
          }),
        )
      },

      async Jsonclick() {
        if (host.loadState === 'loading') return
        // By key, a field of the panel may still have to tell what was typed.
        finishTyping(document.body)
        if (host.isSaving) {
          isAskedAgain = host.isUnsaved
          return
        }
        host.isSaving = true
        try {
          const isStored = (await mayOverwrite(host)) && (await save())
          isAskedAgain &&= isStored
        } finally {
          host.isSaving = false
        }
        if (isAskedAgain) await host.Jsonclick()
      },

      tellGaps: gapTeller(),

      followDataSet(renaming, stored) {
        host.steps.rename((state) => {
          const stored = JSON.parse(state) as object
          return renameDataSet(stored, renaming) ? JSON.stringify(stored) : state
        })
        if (former) renameDataSet(former.controls, renaming)
        const isChanged = renameDataSet(host.controls, renaming)
        // Whoever has not seen the last save of the design is asked before the next one.
        if (stored && stored.before === saves.stamp) saves.loaded({ stamp: stored.stamp })
        else if (isChanged) host.touch()
      },
    }
  }

const copied = ({ controls, btnstatus }: StoredDesign): StoredDesign => copyObject({ controls, btnstatus })

const guardedIn = ({ btnstatus }: ButtonStates) => btnstatus.filter(({ btnauth }) => btnauth === '1')

/** As `withBusy` does, for a page that stays open to the eye. */
async function withoutMask<T>(_text: string, work: () => Promise<T>): Promise<T | undefined> {
  try {
    return await work()
  } catch (error) {
    tellFailure(error)
    return undefined
  }
}

/** After a failed load the page holds a new design, and the server still the old one. */
async function mayOverwrite({ loadState, controls }: DesignStore & DesignerMembers): Promise<boolean> {
  if (loadState !== 'failed') return true
  if (controls.list.length) return confirmOverwrite()
  toast.warning('原有内容加载失败，请先重新加载')
  return false
}

import { toRaw } from 'vue'
import { isOn, type FormDesign } from '@common/design'
import { parseRecord } from '@common/record-text'
import { isRefused } from '@common/reply'
import type { DesignReply, DesignSaveReply } from '@common/wire/stored-design'
import type { HostFeature } from '@/components/host'
import { withBusy } from '@/lib/busy'
import { alertBox, confirmRisk, msg } from '@/lib/messages'
import { setPageTitle } from '@/lib/page/title'
import { failureText } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import { isProduc } from '@/lib/server'
import { askUser, takeUser } from '@/lib/session'
import { guardUnsaved } from '@/lib/unsaved-work'
import type { ButtonStates, StateRow } from './button-states'
import type { DesignerMembers } from './designer'
import type { DesignerKind } from './kind'
import { confirmOverwrite } from './stored-document'
import { tellLists } from './tell-lists'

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
}

/** Ends a load of which nothing is to be said: the page is being left. */
class Left extends Error {}

export const designStore =
  (kind: DesignerKind): HostFeature<DesignStore, DesignerMembers & ButtonStates> =>
  (host) => {
    /** Tells the server which version the design on the page comes from. */
    let stamp: string | undefined
    /** What was sent last without an answer: it may have arrived all the same. */
    let unanswered: string | undefined
    guardUnsaved(() => host.isUnsaved || host.isSaving)

    const askDesign = () =>
      callOperation<DesignReply>(kind.operations.load, {
        formid: host.formid,
        design: isProduc() ? '0' : '1',
        cache: '0',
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
      const stored = readText<Partial<FormDesign>>(result?.formcontrols)
      const rows = readText<StateRow[]>(result?.btnstatus) ?? []
      if (stored && !Array.isArray(stored.list)) throw new Error('设计内容无法识别')

      const design = (stored ?? kind.newDesign()) as FormDesign
      design.form ??= {}
      kind.completeSettings(design.form)
      host.controls = design
      host.selected = null
      host.setStateRows(rows)
      host.holder = holder
      host.isUnsaved = false
      host.loadState = stored ? 'ok' : 'new'
      stamp = reply.stamp
      if (design.form.title) void setPageTitle(kind.titleStart + design.form.title)
    }

    /** Gives nothing when no answer came; the user has read why. */
    const send = (known = stamp): Promise<DesignSaveReply | undefined> =>
      withBusy('数据保存中...', async () => {
        const { controls, btnstatus, formid } = toRaw(host)
        const formctl = JSON.stringify(controls)
        unanswered = formctl
        const reply = await callOperation<DesignSaveReply>(kind.operations.save, {
          formid,
          formtype: kind.formtype,
          state: isOn(controls.form.stopuse) ? '1' : '0',
          formctl,
          btnstatus: JSON.stringify(btnstatus),
          ...(known && { stamp: known }),
        })
        return reply
      })

    /** Somebody has saved the design since it was opened, unless it was this page and the answer got lost. */
    async function mayReplace(
      { stamp: current, person, time }: NonNullable<DesignSaveReply['changed']>,
      lost?: string,
    ): Promise<boolean> {
      if (lost) {
        const reply = await askDesign().catch(() => undefined)
        const stored = typeof reply?.result === 'object' ? reply.result.formcontrols : undefined
        if (reply?.stamp === current && stored === lost) return true
      }
      return confirmRisk(`${person} 在 ${time} 保存过该设计，继续保存会覆盖其修改，确认覆盖吗？`)
    }

    async function save(): Promise<void> {
      const lost = unanswered
      const wasUnsaved = host.isUnsaved
      // What is edited from here on is not in the request.
      host.isUnsaved = false
      let reply = await send()
      while (reply?.changed && (await mayReplace(reply.changed, lost)))
        reply = await send(reply.changed.stamp)

      if (reply) unanswered = undefined
      if (reply && !isRefused(reply)) {
        stamp = reply.stamp
        tellLists()
        host.loadState = 'ok'
        return msg('保存成功', '2')
      }
      host.isUnsaved ||= wasUnsaved
      // Without a session the user is asked to sign in again.
      if (reply && !reply.changed && !reply.nosession) await alertBox(reply.msg)
    }

    return {
      loadState: 'loading',
      loadFault: '',
      holder: '',
      isSaving: false,

      async openDesign() {
        host.loadState = 'loading'
        document.title = kind.windowTitle
        void host.loadCss()
        await withBusy('数据加载中...', () =>
          load().catch((error: unknown) => {
            if (error instanceof Left || !host.scope.active) return
            console.error(error)
            host.loadFault = failureText(error)
            host.loadState = 'failed'
          }),
        )
      },

      async Jsonclick() {
        if (host.isSaving || host.loadState === 'loading') return
        host.isSaving = true
        try {
          if (await mayOverwrite(host)) await save()
        } finally {
          host.isSaving = false
        }
      },
    }
  }

/** An empty text is none. */
function readText<Found>(text: unknown): Found | undefined {
  if (typeof text === 'string' && !text.trim()) return undefined
  return parseRecord<Found | null | undefined>(text) ?? undefined
}

/** After a failed load the page holds a new design, and the server still the old one. */
async function mayOverwrite({ loadState, controls }: DesignStore & DesignerMembers): Promise<boolean> {
  if (loadState !== 'failed') return true
  if (controls.list.length) return confirmOverwrite()
  msg('原有内容加载失败，请先重新加载', '4')
  return false
}

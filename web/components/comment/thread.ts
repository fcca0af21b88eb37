import type { StoredComment } from '@common/wire/record-data'
import { inject, provide, type InjectionKey } from 'vue'
import { isBlankText } from '@common/blank-text'
import type { ControlDescriptor } from '@common/design'
import { latest } from '@common/latest'
import { say } from '@common/sentence'
import { toast } from '@/lib/messages'
import { failureText, TransportError } from '@/lib/request/failure'
import { accepted, callOperation, Refusal, resultRows } from '@/lib/request/operation'
import { newTries } from '@/lib/request/tries'
import { scriptScope } from '@/lib/scripts/library'
import { tellFailure } from '@/lib/tell-failure'
import { getLang } from '@/lib/translation'
import type { Host } from '@/components/host'
import { scriptsOn } from '@/components/host/scripts'
import { commentEvents } from './events'
import { analyzeEmoji } from './faces'

export interface Comment extends StoredComment {
  commentList?: Comment[] | null
  /** Its answer is being written. */
  show?: boolean
  /** There is something in it that would be lost. */
  isWritten?: boolean
  /** False while its answers are shown. */
  collapse?: boolean
}

/** What people say about one record. The scripts of the control run as it. */
export interface Thread {
  readonly basecomment: '1'
  readonly form: Host | null
  readonly config: ControlDescriptor
  /** In the designer, where nothing reaches the server. */
  readonly bdev: boolean
  souceid: unknown
  commentList: Comment[]
  /** The list is the record's. */
  isLoaded: boolean
  /** Why it could not be loaded. */
  fault: string
  /** The comment that was answered or unfolded last. */
  current: Comment | null
  loadComment(): Promise<void>
  /** Stores a comment, or the answer to one, and tells whether it is stored. Tries of the same comment make one. */
  send(content: string, answered?: Comment, tries?: ReturnType<typeof newTries>): Promise<boolean>
  doApprove(comment: Comment): Promise<void>
  doReply(comment: Comment): void
  doCopplapse(comment: Comment): void
  analyzeEmoji(text: string): string
}

const sample = (): Comment => ({
  id: '2',
  commentUser: { id: '2', nickName: getLang('小林', 'example') },
  targetUser: { id: '1', nickName: '' },
  content: getLang('真的就很棒！很Nice!'),
  createDate: '2019-9-23 17:45:26',
})

/** Whether somebody is in the middle of an answer to one of them, at any depth. */
const holdsAnswer = (comments: Comment['commentList']): boolean =>
  (comments ?? []).some(({ isWritten, commentList }) => isWritten || holdsAnswer(commentList))

/** The comments as they are now, with the answers that are being written to them. */
function withAnswers(fresh: Comment[], shown: readonly Comment[]): Comment[] {
  for (const comment of fresh) {
    const before = shown.find(({ id }) => id === comment.id)
    if (before?.isWritten) Object.assign(comment, { show: true, isWritten: true })
    if (!holdsAnswer(before?.commentList)) continue
    comment.collapse = false
    withAnswers(comment.commentList ?? [], before?.commentList ?? [])
  }
  return fresh
}

/** With their answers, at any depth. */
function* all(comments: Comment['commentList']): Generator<Comment> {
  for (const comment of comments ?? []) {
    yield comment
    yield* all(comment.commentList)
  }
}

export function createThread(form: Host | null, config: ControlDescriptor, bdev: boolean): Thread {
  const newest = latest()
  const { key = '', name = '' } = config
  /** The record whose comments the list holds. */
  let listed = ''
  const target = () => String(config.target ?? '')

  const members: Thread = {
    basecomment: '1',
    form,
    config,
    bdev,
    souceid: '',
    commentList: bdev ? [sample()] : [],
    isLoaded: bdev,
    fault: '',
    current: null,

    async loadComment() {
      const sourceid = String(thread.souceid ?? '')
      if (sourceid !== listed) {
        thread.isLoaded = false
        thread.commentList = []
      }
      const answer = sourceid.trim()
        ? callOperation('sysrun_getcomment', { sourceid, target: target().trim() })
        : Promise.resolve({ bsuc: true, msg: '', result: [] })
      try {
        const reply = await newest(answer)
        if (!reply) return
        thread.commentList = withAnswers(resultRows(reply), thread.commentList)
        thread.fault = ''
      } catch (error) {
        console.error(error)
        const isRefused = error instanceof Refusal
        const isKnown = sourceid === listed
        if (!isKnown || (isRefused && !holdsAnswer(thread.commentList))) thread.commentList = []
        thread.fault = isRefused ? '' : failureText(error)
      }
      listed = sourceid
      thread.isLoaded = !thread.fault
    },

    async send(content, answered, tries = newTries()) {
      if (!isSignedIn()) return refuseStranger()
      if (isBlankText(content)) {
        toast.note('请输入回复内容')
        return false
      }
      const sourceid = thread.souceid
      const parent = answered?.id ?? ''
      const comment = JSON.stringify({
        ccontent: content,
        cparentid: parent,
        ctousercode: answered?.commentUser.id ?? '',
        ctousername: answered?.commentUser.nickName ?? '',
        csourceid: sourceid,
        ctarget: target(),
      })
      // Without them nobody could tell the new one from earlier ones with the same words.
      const before = thread.isLoaded && new Set([...all(thread.commentList)].map(({ id }) => id))
      let result: Comment | undefined
      try {
        const request = { comment, ...tries() }
        result = accepted(await callOperation('sysrun_savecomment', request)).result
      } catch (error) {
        const mayBeStored = before && error instanceof TransportError
        if (!mayBeStored || !(await hasJoined(content, parent, before))) return fail(error)
      }
      run('click', content, sourceid, parent)
      if (!answered) {
        void thread.loadComment()
        return true
      }
      // The list may have been loaded meanwhile.
      const shown = find(parent) ?? answered
      if (result) shown.commentList = [...(shown.commentList ?? []), result]
      toast.done('回复成功')
      return true
    },

    async doApprove(comment) {
      if (bdev) return
      try {
        const reply = await callOperation(
          'sysrun_savecommentapprove',
          // What is wanted, so that a second try takes nothing back.
          { keyid: comment.id, myapprove: comment.myapprove === '1' ? '0' : '1' },
        )
        const { result } = accepted(reply)
        comment.approves = result?.approve ?? 0
        comment.myapprove = result?.myapprove ?? ''
      } catch (error) {
        fail(error)
      }
    },

    doReply(comment) {
      if (bdev) return
      if (!isSignedIn()) return void refuseStranger()
      // What is written goes by its own buttons.
      comment.show = comment.isWritten || !comment.show
      if (thread.current === comment) return
      if (thread.current) thread.current.show = thread.current.isWritten ?? false
      thread.current = comment
    },

    doCopplapse(comment) {
      comment.collapse = comment.collapse === false && !holdsAnswer(comment.commentList)
      if (thread.commentList.includes(comment)) thread.current = comment
    },

    analyzeEmoji,
  }
  const thread = scriptScope(members) as Thread

  const find = (id: string) => [...all(thread.commentList)].find((comment) => comment.id === id)

  /** Loads the list and tells whether the user's words are new in it. */
  async function hasJoined(content: string, parent: string, before: Set<string>): Promise<boolean> {
    await thread.loadComment()
    const said = (parent ? find(parent)?.commentList : thread.commentList) ?? []
    return said.some(
      (comment) =>
        !before.has(comment.id) &&
        comment.commentUser.id === form?.loginInfo.loginCode &&
        comment.content === content.trim(),
    )
  }

  const isSignedIn = () => Boolean(form?.loginInfo.loginCode)

  function refuseStranger(): false {
    if (!run('unlogin')) toast.warning('用户未登录')
    return false
  }

  function fail(error: unknown): false {
    console.error(error)
    if (!(error instanceof Refusal && run('unlogin'))) tellFailure(error)
    return false
  }

  /** Runs a script of the design, if it has one. */
  function run(event: 'click' | 'unlogin', ...values: unknown[]): boolean {
    const script: unknown = Reflect.get(thread, `comment_${key}_${event}`)
    if (typeof script !== 'function') return false
    Reflect.apply(script, thread, values)
    return true
  }

  if (!bdev) Object.assign(thread, scriptsOn(form, commentEvents, config, { owner: name, host: thread }))
  return thread
}

/** Today's comments say how long ago they were written. */
export function ageText({ createDate, moment }: Comment, now = Date.now()): string {
  const written = new Date(moment ?? createDate.replaceAll('-', '/'))
  const hours = (now - written.getTime()) / 3_600_000
  if (!(hours <= 24)) return createDate
  return hours < 1 ? getLang('刚刚') : getLang(say`${Math.floor(hours)}小时前`)
}

const threadKey: InjectionKey<Thread> = Symbol('thread')

export function provideThread(thread: Thread): void {
  provide(threadKey, thread)
}

export function useThread(): Thread {
  const thread = inject(threadKey)
  if (!thread) throw new Error('A comment needs a thread around it')
  return thread
}

// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h, nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import CommentEditor from './CommentEditor.vue'
import { createThread, provideThread, type Comment } from './thread'

/** A picture that takes its time, in the place of the large editor. */
let arrive = () => {}
vi.mock('@/components/shared/richtext', () => ({
  RichTextEditor: {
    props: ['during'],
    setup({ during }: { during(work: () => Promise<void>): void }) {
      // The work announced here stays pending until a test calls arrive, which the executor
      // replaces with the promise's own resolver.
      during(() => new Promise((done) => (arrive = done)))
      return () => null
    },
  },
}))

function open(options: ControlDescriptor) {
  // Without a form nobody is signed in, so the thread's own send would refuse. The first test
  // replaces it, and the second expects no call at all.
  const thread = createThread(null, options, false)
  const answered: Comment = {
    id: '1',
    commentUser: { id: 'a', nickName: '' },
    content: '',
    createDate: '',
    show: true,
  }
  thread.commentList = [answered]
  const send = vi.spyOn(thread, 'send')
  const page = document.createElement('div')
  const app = createApp({
    setup() {
      provideThread(thread)
      return () => h(CommentEditor, { item: thread.commentList[0] })
    },
  })
  app.mount(page)
  const box = page.querySelector('textarea') as HTMLTextAreaElement
  const write = (text: string) => {
    // Setting the value from a script fires no event, so the input event has to be dispatched by
    // hand.
    box.value = text
    box.dispatchEvent(new Event('input'))
    return nextTick()
  }
  const press = () => [...page.querySelectorAll('button')].at(-1)?.click()
  return { app, thread, send, box, write, press }
}

test('an answer that is written on while it is sent stays open', async () => {
  const { thread, send, box, write, press } = open({ bsimple: true })
  let store: (isStored: boolean) => void = () => {}
  // Each call puts its own resolver into store, so the later store(true) answers the second send.
  send.mockImplementation(() => new Promise((done) => (store = done)))
  await write('yes')
  press()
  await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(1))
  await write('yes, but')
  store(true)
  // A timer lets the callbacks of the settled promise run first; without it the check could pass
  // merely because nothing had happened yet.
  await new Promise((later) => setTimeout(later))
  expect([thread.commentList[0]?.show, box.value]).toEqual([true, 'yes, but'])
  press()
  await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(2))
  store(true)
  await vi.waitFor(() => expect(thread.commentList[0]?.show).toBe(false))
})

test('a comment that is given up while its picture comes is not sent', async () => {
  const { app, thread, send, box, press } = open({})
  box.dispatchEvent(new Event('focus'))
  await nextTick()
  press()
  await nextTick()
  // Whoever answers another comment meanwhile doesn't give it up.
  expect(thread.commentList[0]?.isWritten).toBe(true)
  // The order is the point: the picture arrives only after the editor is gone, and the send that
  // waited for it must not follow.
  app.unmount()
  arrive()
  await new Promise((later) => setTimeout(later))
  expect(send).not.toHaveBeenCalled()
})

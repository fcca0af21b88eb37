// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { flowOfText } from './stored-flow'
import { useFlowPage } from './use-flow-page'

vi.mock('@/lib/messages')
vi.mock('@/lib/unsaved-work')

test('what is drawn while a save is on its way stays unsaved', async () => {
  let cflowdata = '{}'
  const page = useFlowPage({
    read: () => Promise.resolve({ bsuc: true, result: { cflowdata } }),
    write(data) {
      cflowdata = data
      return Promise.resolve({ bsuc: true })
    },
    blank: () => flowOfText(''),
  })
  // The page is locked until the stored flow has been read, and a save before that would answer
  // false.
  await page.load()
  page.touch()
  // Not awaited on purpose: save notes the count of changes, here 1, before its first wait. The
  // touch that follows makes it 2, so the finished save finds a difference. The second save starts
  // and ends at 2, which clears the flag.
  const saving = page.save('{"height":1}')
  page.touch()
  expect([await saving, page.isUnsaved]).toEqual([true, true])
  expect([await page.save('{"height":2}'), page.isUnsaved]).toEqual([true, false])
})

test('what was drawn and set is taken back step by step, and what is typed at once is one of them', async () => {
  const write = () => Promise.resolve({ bsuc: true })
  const page = useFlowPage<{ name: string }, { text: string }>({
    read: write,
    write,
    blank: () => flowOfText('') as never,
  })
  // Kept as text, so later changes to the live graph can't reach a recorded state. A new node
  // reads "经理 1,1".
  const shown = () => [
    ...page.graph.nodeList.map(({ coordinate, meta }) => `${meta.name} ${coordinate.join()}`),
    ...page.graph.linkList.map(({ meta }) => meta?.text),
  ]
  const place = { coordinate: [1, 1] as [number, number], width: 130, height: 70 }
  const metas = () => page.graph.nodeList.map(({ meta }) => meta)
  const box = document.body.appendChild(document.createElement('input'))
  const states = [shown()]
  for (const act of [
    () => page.graph.nodeList.push({ ...place, id: 'a', meta: { name: '经理' } }),
    () => page.graph.linkList.push({ id: 'l', startId: 'a', endId: 'a' }),
    () => page.graph.nodeList.forEach((node) => (node.coordinate = [5, 5])),
    () => page.graph.linkList.forEach((link) => (link.meta = { text: '同意' })),
    () => page.graph.linkList.splice(0),
    () => box.focus(),
    () => metas().forEach((meta) => (meta.name = '总')),
    () => metas().forEach((meta) => (meta.name = '总经理')),
    () => box.blur(),
    () => page.restart(),
  ]) {
    act()
    page.touch()
    await nextTick()
    states.push(shown())
  }
  // Drops the half-typed "总" and the acts that change nothing shown, such as focus and blur. Eight
  // states remain, from empty to empty.
  const steps = states.filter(
    (state, at) => !/^总 /.test(state[0] ?? '') && state.join() !== states[at - 1]?.join(),
  )
  // Seven undos lead back to the empty graph, then seven redos forward again. Only the second list
  // begins with the very array `steps[1]`, which tells them apart.
  for (const way of [steps.slice(0, -1).reverse(), steps.slice(1)])
    for (const state of way) {
      page[way[0] === steps[1] ? 'redo' : 'undo']()
      await nextTick()
      expect(shown()).toEqual(state)
    }
})

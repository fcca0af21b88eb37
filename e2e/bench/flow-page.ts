import { createApp, h, nextTick, reactive, type App } from 'vue'
import type { FlowGraph, FlowNode } from '@common/flow/graph'
import { FlowCanvas } from '@/components/flow/kit'
import '@/kit/theme/index.css'

/** The flow canvas or, at "?plain", a page of the same boxes, lines and texts without anything behind it. */
interface Meta {
  name: string
}

const across = 20
const [width, height] = [130, 70]

function graphOf(count: number): FlowGraph<Meta, Meta> {
  const nodeList = Array.from({ length: count }, (_, place): FlowNode<Meta> => ({
    id: `n${place}`,
    width,
    height,
    coordinate: [40 + (place % across) * 190, 40 + Math.floor(place / across) * 130],
    meta: { name: `节点 ${place}` },
  }))
  const linkList = nodeList.flatMap((_, place) =>
    [1, across].map((step) => ({
      id: `l${place}-${step}`,
      startId: `n${place}`,
      endId: `n${(place + step) % count}`,
      meta: { name: step === 1 ? `连线 ${place}` : '' },
    })),
  )
  return { width: 4000, height: 4000, origin: [0, 0], nodeList, linkList }
}

const app = document.getElementById('app') as HTMLElement
const graph = graphOf(300)

function showCanvas(shown: FlowGraph<Meta, Meta>): App {
  const live = reactive(shown) as FlowGraph<Meta, Meta>
  const linkText = (link: { meta?: Meta }) => link.meta?.name ?? ''
  const box = ({ node }: { node: FlowNode<Meta> }) =>
    h('div', { style: 'height:100%;border:1px solid gray' }, node.meta.name)
  const props = { graph: live, movable: true, linkable: true, linkText }
  const canvas = createApp(() => h(FlowCanvas as never, props, { node: box }))
  canvas.mount(app)
  return canvas
}

const placeOf = new Map(graph.nodeList.map((node) => [node.id, node.coordinate]))
const move = ([x, y]: [number, number]) => `transform:translate(${x}px,${y}px)`

function pathOf({ startId, endId }: { startId: string; endId: string }): string {
  const [[x1, y1], [x2, y2]] = [placeOf.get(startId) ?? [0, 0], placeOf.get(endId) ?? [0, 0]]
  const [from, to] = [y1 + height / 2, y2 + height / 2]
  return `M${x1 + width} ${from}C${x1 + width + 25} ${from} ${x2 - 25} ${to} ${x2} ${to}`
}

/** What the browser needs for the elements alone. */
function showPlain(): void {
  const lines = graph.linkList.map((link) => {
    const path = pathOf(link)
    return `<g id="${link.id}"><path d="${path}" fill="none" stroke="transparent" stroke-width="16"/><path d="${path}" fill="none" stroke="gray" stroke-width="2" marker-end="url(#arrow)"/></g>`
  })
  const texts = graph.linkList
    .filter(({ meta }) => meta?.name)
    .map(
      ({ startId, meta }) =>
        `<span style="position:absolute;border:1px solid gray;${move(placeOf.get(startId) ?? [0, 0])}">${meta?.name ?? ''}</span>`,
    )
  const boxes = graph.nodeList.map(
    ({ id, coordinate, meta }) =>
      `<div data-flow-node="${id}" tabindex="0" style="position:absolute;width:${width}px;height:${height}px;${move(coordinate)}"><div style="height:100%;border:1px solid gray">${meta.name}</div></div>`,
  )
  const arrow =
    '<marker id="arrow" viewBox="0 0 10 10" refX="9" refY="5" markerWidth="7" markerHeight="7" orient="auto"><path d="M0 1L9 5L0 9Z" fill="gray"/></marker>'
  // eslint-disable-next-line no-restricted-syntax -- a page of its own
  app.innerHTML = `<div style="position:relative;overflow:auto;width:100%;height:100%"><div style="position:relative;width:4000px;height:4000px"><svg style="position:absolute" width="4000" height="4000">${arrow}${lines.join('')}</svg>${texts.join('')}${boxes.join('')}</div></div>`

  addEventListener('pointerdown', ({ target, clientX, clientY }) => {
    const box = (target as Element).closest<HTMLElement>('[data-flow-node]')
    const node = graph.nodeList.find(({ id }) => id === box?.dataset.flowNode)
    if (!box || !node) return
    const [x, y] = placeOf.get(node.id) ?? node.coordinate
    const own = graph.linkList
      .filter(({ startId, endId }) => startId === node.id || endId === node.id)
      .map((link) => ({ link, paths: document.getElementById(link.id)?.querySelectorAll('path') ?? [] }))
    // Each drag takes the place of the one before.
    window.onpointermove = (event) => {
      placeOf.set(node.id, [x + event.clientX - clientX, y + event.clientY - clientY])
      box.style.transform = move(placeOf.get(node.id) ?? [0, 0]).slice('transform:'.length)
      for (const { link, paths } of own) for (const path of paths) path.setAttribute('d', pathOf(link))
    }
  })
}

const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))

const bench = {
  /** Milliseconds until all nodes and links are painted. */
  async show(): Promise<number> {
    const isPlain = location.search.includes('plain')
    // The client has been running for a while when somebody opens a flow.
    if (!isPlain) showCanvas(graphOf(30)).unmount()
    await painted()
    const begin = performance.now()
    if (isPlain) showPlain()
    else showCanvas(graph)
    await nextTick()
    await painted()
    return performance.now() - begin
  },

  /** Milliseconds for each step of a node under the pointer. */
  async drag(steps: number): Promise<number> {
    const box = app.querySelector('[data-flow-node=n42]') as HTMLElement
    const { left, top } = box.getBoundingClientRect()
    const at = (step: number) => ({
      bubbles: true,
      pointerType: 'mouse',
      buttons: 1,
      clientX: left + 20 + (step % 50),
      clientY: top + 20 + (step % 30),
    })
    box.dispatchEvent(new PointerEvent('pointerdown', at(0)))
    const begin = performance.now()
    for (let step = 1; step <= steps; step++) {
      box.dispatchEvent(new PointerEvent('pointermove', at(step)))
      await nextTick()
      await painted()
    }
    const time = (performance.now() - begin) / steps
    if (box.getBoundingClientRect().left === left) throw new Error('The node has not moved')
    box.dispatchEvent(new PointerEvent('pointerup', { ...at(steps), buttons: 0 }))
    return time
  },
}
Object.assign(window, { bench })

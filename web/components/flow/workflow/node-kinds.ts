/*
 * Holds the name, size and first settings of each kind of node, and builds nodes and flows from
 * them. `newNode` reads the table and leaves the node's own id to its caller; `newFlow` uses it
 * for the two ends, while `copyOf` starts from a node that exists already.
 */
import type { ApprovalFlow, ApprovalNode, NodeKind, NodeSettings } from '@common/flow/approval'
import { uuid } from '@/lib/format/keys'
import type { Point } from '../kit/canvas'

interface Kind {
  name: string
  size: [width: number, height: number]
  data?: () => NodeSettings
}

const asked = (name: string): Kind => ({
  name,
  size: [130, 70],
  // A function gives each node arrays of its own; with a shared object, people added to one node
  // would show up in others.
  data: () => ({ ipasscount: 1, ihour: 24, pertype: '1', veryperson: [], veryrole: [] }),
})

/** In the order of the menu that adds them. */
export const nodeKinds: Record<NodeKind, Kind> = {
  start: { name: '开始节点', size: [80, 50] },
  condition: asked('条件节点'),
  approval: asked('审批节点'),
  cc: asked('抄送节点'),
  work: asked('会办节点'),
  auto: {
    name: '自动节点',
    size: [130, 70],
    data: () => ({ ipasscount: 1, ihour: 24, pertype: '1', eventtype: 'callapi' }),
  },
  end: { name: '结束节点', size: [80, 50] },
}

/** The two ends of a flow have no settings. */
export const isEnd = ({ meta: { prop } }: ApprovalNode): boolean => prop === 'start' || prop === 'end'

export function newNode(prop: NodeKind, coordinate: Point): Omit<ApprovalNode, 'id'> {
  const { name, size, data } = nodeKinds[prop]
  // For the two ends `data` is undefined, and spreading that adds nothing, so their meta has
  // neither `desc`, `id` nor `data`.
  const settings = data && { desc: '', id: uuid(), data: data() }
  return { width: size[0], height: size[1], coordinate, meta: { prop, name, ...settings } }
}

export function newFlow(): ApprovalFlow {
  const nodeList = [
    { id: 'nodefgWnpzXicTA9peMi', ...newNode('start', [728, 42]) },
    { id: 'node2PsBCdzGyR09TcHY', ...newNode('end', [728, 605]) },
  ]
  return { width: '4000', height: '4000', origin: [0, 0], nodeList, linkList: [] }
}

/** The node with all its settings, to its right; where others stand there already, below them. */
export function copyOf(node: ApprovalNode, { nodeList }: ApprovalFlow): ApprovalNode {
  const copy = JSON.parse(JSON.stringify(node)) as ApprovalNode
  const place: Point = [node.coordinate[0] + 200, node.coordinate[1]]
  const isTaken = () =>
    nodeList.some(
      ({ coordinate: [x, y], width, height }) =>
        x < place[0] + copy.width &&
        x + width > place[0] &&
        y < place[1] + copy.height &&
        y + height > place[1],
    )
  // `isTaken` reads `place` anew on each turn, so moving it ends the loop. The copy of a 130 by 70
  // node at [100, 100] tries [300, 100] and then, if that is taken, [300, 190].
  while (isTaken()) place[1] += copy.height + 20
  // Node and meta each get a fresh id, written after the spread so that it replaces the copied
  // one.
  return { ...copy, id: `node${uuid()}`, coordinate: place, meta: { ...copy.meta, id: uuid(), onway: '0' } }
}

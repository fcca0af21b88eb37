import type { ApprovalFlow, ApprovalNode } from '@common/flow/approval'

type Link = ApprovalFlow['linkList'][number]

/** A way on from a node, which a record takes where its condition holds and none before it does. */
export interface Branch {
  link: Link
  node: ApprovalNode
}

/** The branches behind each node that has several, in the order in which they are tried. */
export function branchesOf({ nodeList, linkList }: ApprovalFlow): Map<string, Branch[]> {
  const nodes = new Map(nodeList.map((node) => [node.id, node]))
  const found = new Map<string, Branch[]>()
  for (const link of linkList) {
    const node = nodes.get(link.endId)
    if (node?.meta.prop === 'condition')
      found.set(link.startId, [...(found.get(link.startId) ?? []), { link, node }])
  }
  return new Map([...found].filter(([, branches]) => branches.length > 1))
}

/** The places of links among their branches, by the links' ids. */
export const placesOf = (flow: ApprovalFlow): Map<string, number> =>
  new Map([...branchesOf(flow).values()].flatMap((all) => all.map(({ link }, place) => [link.id, place + 1])))

/** What stands on a link: its place among the branches, and what the designer says of it. */
export const textOfLink = ({ id, meta }: Link, places: ReadonlyMap<string, number>): string =>
  [places.has(id) ? `${places.get(id)}.` : '', meta?.desc ?? ''].filter(Boolean).join(' ')

/** The links with two of them in each other's place. */
export const swapped = (links: readonly Link[], one: Link, other: Link): Link[] =>
  links.map((link) => (link.id === one.id ? other : link.id === other.id ? one : link))

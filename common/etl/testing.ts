import type { EtlGraph, EtlMeta, EtlNode } from './process'

type Settings = Partial<EtlMeta> & { name: string }

/** A graph for tests: nodes by their ids, and links such as "a>b". Each node is called by its id. */
export function graphWith(nodes: Record<string, Settings>, ...links: string[]) {
  const nodeList = Object.entries(nodes).map(([id, settings]): EtlNode => {
    const prop = /in$|^prod$/.test(settings.name) ? 'in' : 'comp'
    const meta: EtlMeta = { id, prop, label: id, desc: id, alias: id, ...settings }
    return { id, width: 1, height: 1, coordinate: [0, 0], meta }
  })
  const linkList = links.map((link) => {
    const [startId = '', endId = ''] = link.split('>')
    return { id: link, startId, endId }
  })
  const graph: EtlGraph = { width: 1, height: 1, origin: [0, 0], nodeList, linkList }
  return { ...graph, node: (id: string) => nodeList.find((node) => node.id === id) as EtlNode }
}

/** "code total:number" */
export const fieldsOf = (text: string) =>
  text.split(' ').map((part, place) => {
    const [fieldname = '', dbtype = 'text'] = part.split(':')
    return { sortno: 10 * (place + 1), fieldname, dbtype, fieldtitle: fieldname }
  })

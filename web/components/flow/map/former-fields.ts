import { watch } from 'vue'
import type { FlowNode } from '@common/flow/graph'
import { constantOf, type MapLink } from '@common/flow/map'

interface Drawn<Meta> {
  nodeList: FlowNode<Meta>[]
  linkList: MapLink[]
}

/**
 * The conditions of links name fields of the models at both ends. They lose those names when a node gets another model,
 * whether it was picked or came with pasted settings: the same name may mean something else there.
 */
export function useFormerFields<Meta>(
  graph: () => Drawn<Meta>,
  modelOf: (meta: Meta) => string | undefined,
  returns: () => number,
): void {
  watch(
    () => {
      const drawn = graph()
      return {
        drawn,
        at: returns(),
        models: new Map(drawn.nodeList.map(({ id, meta }) => [id, modelOf(meta)])),
      }
    },
    ({ drawn, at, models }, former) => {
      // What was loaded again or taken back has the names that belong to it.
      if (at !== former.at) return
      const hasOther = (id: string) => {
        const model = former.models.get(id)
        return Boolean(model) && models.has(id) && models.get(id) !== model
      }
      for (const { startId, endId, meta } of drawn.linkList) {
        if (hasOther(startId)) dropNames(meta, 'from')
        if (hasOther(endId)) dropNames(meta, 'to')
      }
    },
  )
}

function dropNames(meta: MapLink['meta'], side: 'from' | 'to'): void {
  for (const pair of meta?.condition ?? []) if (constantOf(pair[side] ?? '') === undefined) pair[side] = ''
}

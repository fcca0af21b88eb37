import { readGraph, type FlowGraph } from '@common/flow/graph'
import { isRefused } from '@common/reply'
import type { FlowReply } from '@common/wire/flow'
import { accepted } from '@/lib/request/operation'

/** There is no flow yet, which servers tell by a refusal without a reason. */
export const tellsOfNone = (reply: FlowReply): boolean =>
  isRefused(reply) && !reply.nosession && !reply.msg?.trim()

/** The stored text in a reply, if there is a flow. */
export const storedFlow = (reply: FlowReply): string | undefined =>
  tellsOfNone(reply) ? undefined : (accepted(reply).result?.cflowdata ?? '')

export const flowOfText = <NodeMeta, LinkMeta>(text: string): FlowGraph<NodeMeta, LinkMeta> =>
  readGraph(text.trim() || '{}')

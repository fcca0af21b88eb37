import type { OpReply } from '../reply'

export type HttpMethod = 'get' | 'post'
export type Params = Record<string, unknown>

interface Travel {
  /** The name in the address, where the server knows it by another one. */
  calledBy?: string
  /** All but a few addresses end in "&typeid=". */
  typeid?: false
  /** Parameters that stand in the address, too. */
  inAddress?: string[]
  /** Values travel as they are; all others are encoded. */
  plain?: true
}

declare const types: unique symbol

/** An operation as clients and server know it: how it travels, what it takes and what is answered. */
export interface Way<Sends = unknown, Answer = unknown> extends Travel {
  method: HttpMethod
  [types]?: [Sends, Answer]
}

export type Nothing = Record<never, never>

const by =
  (method: HttpMethod) =>
  <Sends = Nothing, Answer = OpReply>(travel: Travel = {}): Way<Sends, Answer> => ({ method, ...travel })

/** `post<WhatItTakes, TheWholeAnswer>()` */
export const post = by('post')
export const get = by('get')

import { codeFault, isOutdated } from '@common/late-code'

const loads: (() => Promise<unknown>)[] = []

/**
 * Code that the app does without at first. It comes while nobody waits, so that it is there without a connection too, or
 * when it is first used: what is heavy waits for that.
 */
export function part<Part>(load: () => Promise<Part>, isHeavy = false): () => Promise<Part> {
  let loading: Promise<Part> | undefined
  const get = () =>
    (loading ??= load().catch((cause: unknown) => {
      loading = undefined
      throw isOutdated(cause)
        ? new Error(codeFault(cause as Error))
        : new Error('功能加载失败，请检查网络后重试', { cause })
    }))
  if (!isHeavy) loads.push(get)
  return get
}

export async function loadParts(): Promise<void> {
  await Promise.allSettled(loads.map((load) => load()))
}

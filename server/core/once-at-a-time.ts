/** Work that is under way, by its name. */
export type UnderWay<Result = void> = Map<string, Promise<Result>>

/** Somebody who asks again while the work is still under way gets the outcome of the first time. */
export function onceAtATime<Result>(
  running: UnderWay<Result>,
  name: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const begun = running.get(name) ?? work().finally(() => running.delete(name))
  running.set(name, begun)
  return begun
}

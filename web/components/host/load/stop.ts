import type { Host } from '../host'

/** Ends a load before the form stands. With a fault the page says it; without one it stays as it is. */
export class LoadStop extends Error {
  constructor(readonly fault = '') {
    super(fault)
  }
}

/** Leaves for the page without a right. A dialog stays and says it, because the page around it may hold unsaved data. */
export function refuse({ options }: Host): never {
  if (!options.name) options.go('/err')
  throw new LoadStop('无权限')
}

/** Waits for a step of the load. Nothing follows once the form has gone. */
export async function still<Result>(host: Host, step: Promise<Result> | Result): Promise<Result> {
  const result = await step
  if (!host.scope.active) throw new LoadStop()
  return result
}

import type { FormHost, HostFeature } from './host'
import { createHost } from './create-host'

/**
 * A host for a test: the usual empty state, the features to try, and in place of all others what the test gives. A
 * member that nobody gave fails when it is called.
 */
export function fakeHost(
  features: readonly HostFeature<object>[],
  members: Partial<FormHost> = {},
): FormHost {
  return Object.assign(createHost({ features }), members)
}

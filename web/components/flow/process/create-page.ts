import { createHost, type AnyFeature } from '@/components/host/create-host'
import { parameters } from '../notice/parameters'
import { recipients } from '../notice/recipients'
import type { ProcessKind } from './kind'
import { openNode } from './open-node'
import type { ProcessPage } from './page'
import { storedProcess } from './stored-process'

/** Makes the page of a designer; `features` are what this one can do beyond what both can. */
export function createProcessPage<Page extends ProcessPage>(
  kind: ProcessKind<Page>,
  features: readonly AnyFeature[] = [],
): Page {
  const all = [openNode(kind.opened), storedProcess(kind), parameters, recipients, ...features]
  const page = createHost({ features: all as unknown as readonly [] }) as Page
  return Object.assign(page, { vostate: 'edit', formlock: false })
}

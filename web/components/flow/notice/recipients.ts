/*
 * Puts chosen people or positions into the settings of the open node and touches the flow.
 * Choosing people empties the positions, while choosing positions leaves the people alone.
 */
import type { Recipient } from '@common/etl/process'
import type { HostFeature } from '@/components/host/host'
import type { OpenNode, StoredProcess } from '../process/page'

/** Chooses who gets the notice whose settings are open. */
export interface Recipients {
  personVisible: boolean
  roleVisible: boolean
  doSelPerson(people: Recipient[]): void
  doSelRole(positions: Recipient[]): void
}

export const recipients: HostFeature<Recipients, OpenNode & StoredProcess> = (page) => ({
  personVisible: false,
  roleVisible: false,
  doSelPerson(people) {
    const { nodeData } = page
    nodeData.rolelist = []
    nodeData.personlist = [...(nodeData.personlist ?? []), ...people]
    page.flow.touch()
  },
  doSelRole(positions) {
    const { nodeData } = page
    const listed = nodeData.rolelist ?? []
    // Compares codes with the positions listed before this choice; people are added without such a
    // check.
    const isNew = ({ cposcode }: Recipient) => !listed.some((other) => other.cposcode === cposcode)
    nodeData.rolelist = [...listed, ...positions.filter(isNew)]
    page.flow.touch()
  },
})

import type { Recipient } from '@common/etl/process'
import type { HostFeature } from '@/components/host/host'
import type { Lists } from '@/components/host/lists'
import { people, positions } from '../pickers/kinds'
import { createPicker, type Picker } from '../pickers/picker'
import type { OpenNode, StoredProcess } from '../process/page'

/** Chooses who gets the notice whose settings are open. */
export interface Recipients extends Pick<Lists, 'toPage'> {
  personPicker: Picker
  rolePicker: Picker
  personVisible: boolean
  roleVisible: boolean
  selPerson(): void
  selRole(): void
  doPersonFilter(): void
  doRoleFilter(): void
  doSelPerson(): void
  doSelRole(): void
}

export const recipients: HostFeature<Recipients, OpenNode & StoredProcess> = (page) => {
  const showPersons = () => page.toPage(1, people.name)
  const showPositions = () => page.toPage(1, positions.name)

  return {
    personPicker: createPicker({ ...people, isPaged: true }),
    rolePicker: createPicker({ ...positions, isPaged: true }),
    personVisible: false,
    roleVisible: false,
    selPerson: showPersons,
    selRole: showPositions,
    doPersonFilter: showPersons,
    doRoleFilter: showPositions,

    /** The grids of both dialogs ask for their pages here. */
    toPage(number, gridName, _exportFlag, onLoaded) {
      const isPersons = gridName === people.name
      page[isPersons ? 'personVisible' : 'roleVisible'] = true
      const picker = isPersons ? page.personPicker : page.rolePicker
      void picker.load(number).then((isLoaded) => onLoaded?.(isLoaded ? { bsuc: true } : undefined))
    },

    doSelPerson() {
      const { nodeData } = page
      nodeData.rolelist = []
      nodeData.personlist = [...(nodeData.personlist ?? []), ...page.personPicker.chosen()]
      page.personVisible = false
      page.flow.touch()
    },
    doSelRole() {
      const { nodeData } = page
      const listed = nodeData.rolelist ?? []
      const isNew = ({ cposcode }: Recipient) => !listed.some((other) => other.cposcode === cposcode)
      nodeData.rolelist = [...listed, ...page.rolePicker.chosen().filter(isNew)]
      page.roleVisible = false
      page.flow.touch()
    },
  }
}

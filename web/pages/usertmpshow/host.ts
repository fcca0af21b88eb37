import { reactive } from 'vue'
import type { LocationQuery } from 'vue-router'
import { uuid } from '../../lib/format/keys'
import { library, type Library } from '../../lib/scripts/library'

/** The least host that one user-defined component needs: controls find it by `basenode`. */
export function createComponentHost(query: LocationQuery) {
  const state = {
    basenode: '1',
    data: {},
    filterdata: {},
    formdata: {},
    formpara: { urlquery: query },
    comprefs: {},
    urlquery: query.formid ? query : {},
    config: { name: uuid(), objkey: uuid(), formid: String(query.formid ?? '') },
  }
  return reactive(Object.assign(Object.create(library) as Library, state))
}

import type { LocationQuery } from 'vue-router'

/** The least host that one user-defined component needs: controls find it by `basenode`. */
export function createComponentHost(query: LocationQuery, uuid: () => string) {
  return {
    basenode: '1',
    data: {},
    filterdata: {},
    formdata: {},
    formpara: { urlquery: query },
    comprefs: {},
    urlquery: query.formid ? query : {},
    config: { name: uuid(), objkey: uuid(), formid: String(query.formid ?? '') },
  }
}

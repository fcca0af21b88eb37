import type { LocationQuery } from 'vue-router'

/** What other pages say when they show a flow. */
export interface FlowPara {
  voucherno?: unknown
  keyid?: unknown
  flowview?: unknown
  preview?: unknown
}

/** What is to be shown. The address speaks for what is not given. */
export function flowParameters(given: FlowPara, query: LocationQuery) {
  const text = (name: keyof FlowPara) => String(given[name] || query[name] || '')
  return {
    voucherno: text('voucherno'),
    keyid: text('keyid'),
    formid: String(query.formid ?? ''),
    isProgress: Boolean(text('flowview')),
    isPreview: [given.preview, query.preview].some((flag) => String(flag) === '1'),
  }
}

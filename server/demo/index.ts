import { fileURLToPath } from 'node:url'
import type { Company } from '../company/company'
import { readCompany } from '../company/read-company'
import { actions, methods } from './actions'
import { flowComponents } from './flow-components'

/** The demo company: this folder, and what the server does for it alone. */
export const demoCompany: Company = {
  ...readCompany(fileURLToPath(new URL('.', import.meta.url))),
  timeZone: 'Asia/Shanghai',
  actions,
  methods,
  flowComponents,
}

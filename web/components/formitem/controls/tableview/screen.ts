import { tableView } from '.'

const view = () => import('./ScreenTable.vue')

export const screenTableView = tableView('tableview', view)
export const screenTable = tableView('table', view)

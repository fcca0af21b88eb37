import { withMembers } from '../../variant'
import { router } from '.'

/** A router in a part shows what the router of the page around shows, and nothing where there is none. */
export const partRouter = withMembers(router, ({ form }) => ({ visible_formula: () => Boolean(form.router) }))

import { withMembers } from '../../variant'
import { rate } from '.'

/** On big screens the stars are told in words too. */
export const screenRate = withMembers(rate, () => ({ words: ['极差', '失望', '一般', '满意', '惊喜'] }))

import { withMembers } from '../../variant'
import { clickScript } from '../button/events'
import { card } from '.'
import { cardBoxWidth } from './card-style'

/** On portal pages a card is always a single one. */
export const portalCard = withMembers(
  {
    ...card,
    box: (config) => cardBoxWidth(config, false),
    events: [{ ...clickScript, params: ['btnname'] }],
  },
  () => ({ isBound: false }),
)

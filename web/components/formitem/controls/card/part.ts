import { withMembers } from '../../variant'
import { portalCard } from './portal'

/** In a part a card begins open and always holds controls. */
export const partCard = withMembers(portalCard, () => ({
  startsClosed: false,
  contentTemplate: '',
  buttonSize: 'medium',
}))

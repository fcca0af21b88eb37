import { isBlank } from '@common/blank'
import { withMembers } from '../../variant'
import { isOn, optionsOf } from '../../item/item'
import { image } from '.'
import { placeOf } from './place'

/**
 * On portal pages a click runs the script beside the preview. Pictures stand for rows, also where an older design has a
 * data set and doesn't say so.
 */
export const portalImage = withMembers({ ...image, framed: 'group', box: placeOf }, ({ config }) => ({
  get listsRows() {
    const { bremote, datasource } = optionsOf(config)
    return isBlank(bremote) ? !isBlank(datasource) : isOn(bremote)
  },
  runsScript: true,
}))

import { withMembers } from '../../variant'
import { image } from '.'

/** On portal pages pictures always stand for rows, and a click runs the script beside the preview. */
export const portalImage = withMembers({ ...image, framed: 'group' }, () => ({
  listsRows: true,
  runsScript: true,
}))

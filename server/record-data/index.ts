import { logOperations } from '../records/log'
import { commentOperations } from './comments'
import { forwardingOperations } from './forwarding'
import { markOperations } from './marks'
import { reminderOperations } from './reminders'
import { tagOperations } from './tags'

/** What people leave with records beside the data in them. */
export const recordDataOperations = [
  ...commentOperations,
  ...markOperations,
  ...tagOperations,
  ...logOperations,
  ...forwardingOperations,
  ...reminderOperations,
]

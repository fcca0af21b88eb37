import { attendanceOperations } from './attendance'
import { contactOperations } from './contacts'
import { deviceOperations } from './device'
import { phoneMenuOperations } from './menu'
import { phoneMessageOperations } from './messages'
import { workListOperations } from './work-lists'

/** What the phone app asks for beside what it shares with the web client. */
export const phoneOperations = [
  ...deviceOperations,
  ...workListOperations,
  ...phoneMessageOperations,
  ...phoneMenuOperations,
  ...contactOperations,
  ...attendanceOperations,
]

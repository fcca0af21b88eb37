import { createHost, type HostOptions } from '@/components/host'
import { decisions } from './decisions'
import { doneWork } from './done-work'
import { workLists } from './lists'
import { records } from './records'
import { start } from './start'

export type Inbox = ReturnType<typeof createInbox>

/** Where people work through the tasks and notices that approval flows have for them. */
export function createInbox(options: Partial<HostOptions>) {
  return createHost({
    ...options,
    features: [workLists, decisions, doneWork, records, start],
  })
}

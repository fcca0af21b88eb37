/*
 * Joins the operations of the mail modules into one list; a new group has to be spread in here to
 * belong to it.
 */
import { accountOperations } from './account-operations'
import { folderOperations } from './folders'
import { peopleOperations } from './people'
import { readingOperations } from './reading'
import { receivingOperations } from './receive'
import { writingOperations } from './writing'

export const mailOperations = [
  ...accountOperations,
  ...peopleOperations,
  ...folderOperations,
  ...readingOperations,
  ...writingOperations,
  ...receivingOperations,
]

/*
 * Joins the operations of four modules into one list, those for signing in first.
 */
import { passwordOperations } from './passwords'
import { sessionOperations } from './session'
import { signInOperations } from './sign-in'
import { userOperations } from './user'

export const accountOperations = [
  ...signInOperations,
  ...passwordOperations,
  ...sessionOperations,
  ...userOperations,
]

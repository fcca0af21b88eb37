import type { Operation } from '../core/operation'
import { fileOperations } from '../files'
import { outsideOperations } from '../outside'
import { frameOperations } from './frames'
import { languageOperations } from './languages'
import { menuOperations } from './menu'
import { messageOperations } from './messages'
import { mobileOperations } from './mobile'
import { pageOperations } from './pages'
import { passwordOperations } from './passwords'
import { sessionOperations } from './session'
import { signInOperations } from './sign-in'
import { systemOperations } from './system'
import { userOperations } from './user'

/** Every operation that the server answers. */
export const operations: Operation[] = [
  ...signInOperations,
  ...passwordOperations,
  ...sessionOperations,
  ...userOperations,
  ...languageOperations,
  ...menuOperations,
  ...messageOperations,
  ...frameOperations,
  ...mobileOperations,
  ...pageOperations,
  ...systemOperations,
  ...fileOperations,
  ...outsideOperations,
]

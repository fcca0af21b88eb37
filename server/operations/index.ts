import type { Operation } from '../core/operation'
import { documentOperations } from '../documents'
import { fileOperations } from '../files'
import { attachmentOperations } from '../files/attachments'
import { pictureOperations } from '../files/pictures'
import { previewOperations } from '../files/previews'
import { flowOperations } from '../flows'
import { formOperations } from '../forms'
import { importOperations } from '../imports'
import { allListOperations } from '../lists'
import { outsideOperations } from '../outside'
import { recordDataOperations } from '../record-data'
import { recordOperations } from '../records'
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
  ...attachmentOperations,
  ...pictureOperations,
  ...previewOperations,
  ...documentOperations,
  ...formOperations,
  ...recordOperations,
  ...recordDataOperations,
  ...flowOperations,
  ...importOperations,
  ...allListOperations,
  ...outsideOperations,
]

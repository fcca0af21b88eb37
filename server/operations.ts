/*
 * Joins the operations of the server's areas into one list, and tells the file code who owns files
 * outside records. The owners are registered as a side effect of loading this module, so whoever
 * imports the list has them too. An operation added to one of these groups arrives here by itself;
 * a new group has to be imported and spread below.
 */
import { accountOperations } from './accounts'
import { keptAnswerOperations } from './core/kept-answers'
import type { Operation } from './core/operation'
import { designingOperations } from './designing'
import { documentOperations } from './documents'
import { etlOperations } from './etl'
import { fileOperations } from './files'
import { attachmentOperations } from './files/attachments'
import { addFileOwner } from './files/owners'
import { pictureOperations } from './files/pictures'
import { previewOperations } from './files/previews'
import { flowMapOperations } from './flow-maps'
import { flowOperations } from './flows'
import { formOperations } from './forms'
import { allFrameOperations } from './frame'
import { importOperations } from './imports'
import { allListOperations } from './lists'
import { mailOperations } from './mail'
import { mailFiles } from './mail/file-owner'
import { outsideOperations } from './outside'
import { phoneOperations } from './phone'
import { attendanceFiles, attendanceModel } from './phone/attendance-files'
import { recordDataOperations } from './record-data'

// Of files that belong to no record, their owners know who may use them.
addFileOwner('mail', mailFiles)
// The name comes from the attendance module itself, so that the files and their owner cannot drift
// apart by a changed spelling in one place.
addFileOwner(attendanceModel, attendanceFiles)

/** Every operation that the server answers. */
export const operations: Operation[] = [
  ...accountOperations,
  ...keptAnswerOperations,
  ...allFrameOperations,
  ...fileOperations,
  ...attachmentOperations,
  ...pictureOperations,
  ...previewOperations,
  ...documentOperations,
  ...formOperations,
  ...designingOperations,
  ...recordDataOperations,
  ...flowOperations,
  ...flowMapOperations,
  ...etlOperations,
  ...importOperations,
  ...allListOperations,
  ...outsideOperations,
  ...mailOperations,
  ...phoneOperations,
]

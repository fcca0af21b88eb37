import { accountOperations } from './accounts'
import type { Operation } from './core/operation'
import { designingOperations } from './designing'
import { documentOperations } from './documents'
import { etlOperations } from './etl'
import { fileOperations } from './files'
import { attachmentOperations } from './files/attachments'
import { pictureOperations } from './files/pictures'
import { previewOperations } from './files/previews'
import { flowMapOperations } from './flow-maps'
import { flowOperations } from './flows'
import { formOperations } from './forms'
import { allFrameOperations } from './frame'
import { importOperations } from './imports'
import { allListOperations } from './lists'
import { mailOperations } from './mail'
import { outsideOperations } from './outside'
import { phoneOperations } from './phone'
import { recordDataOperations } from './record-data'

/** Every operation that the server answers. */
export const operations: Operation[] = [
  ...accountOperations,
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

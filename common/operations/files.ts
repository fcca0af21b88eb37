/*
 * Types the requests that call off an upload and delete or list files.
 */
import type { OpReply } from '../reply'
import type { ListedFile } from '../wire/file'
import { get, post } from './way'

/**
 * `typeid: false` leaves the address at `?type=sysrun_calloffupload`, with no empty `&typeid=`
 * after it.
 */
export const fileOperations = {
  sysrun_calloffupload: post<{ uploadid?: string }>({ typeid: false }),
  sysrun_deletefile: get<{ withsave?: string; fileid: string; atttype?: string }>(),
  sysrun_getfiles: get<
    {
      vo: string
      key: string
      field: string
      attclass: string
      atttype: string
      route: string
    },
    OpReply<ListedFile[]>
  >(),
}

import { toRaw } from 'vue'
import type { AppFile, AppUploadRequest } from '@common/bridge'
import { isOn, type GridColumn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { allowedTypes, isOfType } from '@common/file-types'
import { asMarkup } from '@/kit/escape'
import { withBusy } from '@/lib/busy'
import { callOffUpload, uploadFile, type StoredFile, type UploadReply } from '@/lib/files'
import { uploadAddress } from '@/lib/files/addresses'
import { uuid } from '@/lib/format/keys'
import { alertBox, confirm, toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import { server } from '@/lib/server'
import { tellFailure } from '@/lib/tell-failure'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host/host'
import { callOffLate } from '@/components/host/record/uploads'
import { aboutFile, askApp, fieldPicture } from '@/components/widgets/zolvaupload'
import { textOf } from '@/lib/format/text'
import type { Grid } from '../grid'

export interface EditedFile {
  grid: Grid
  column: GridColumn
  /** Whatever arrives later still belongs to this row. */
  row: Row
  /** What all uploads of an editor are filed under. */
  key: string
  /** In the table. Rows that are edited as forms keep pictures very small. */
  inCell: boolean
}

type Source = NonNullable<AppUploadRequest['type']>

async function write({ grid, column, row }: EditedFile, value: string, heard?: unknown): Promise<void> {
  // The record may have been saved while the file was on its way.
  if (!grid.canWriteCell(row, column.field ?? '')) return toast.warning('浏览状态,不能操作')
  await grid.write(row, column, value, 'uploaded', { heard })
}

/** A photo that the phone app has chosen for a cell, and that is still on its way. */
interface ComingPhoto {
  edited: EditedFile
  drop(): void
}

const comingPhotos = new Set<ComingPhoto>()

/** The newest choice for a cell counts, whatever arrives first: once it is there, those that were made before it give way. */
function dropComing({ row, column }: EditedFile, newest?: ComingPhoto): void {
  for (const photo of comingPhotos) {
    if (photo === newest) return
    const { edited } = photo
    if (toRaw(edited.row) === toRaw(row) && edited.column.field === column.field) photo.drop()
  }
}

function addressOf({ grid, column, key, inCell }: EditedFile): string {
  const { atttype, ocrtype, invoicetype, route } = fieldOf(column).settings
  const place = {
    key,
    vo: textOf(grid.parent?.voucherinfo.voucherno),
    field: column.field ?? '',
    atttype: inCell ? undefined : textOf(atttype),
    ocrtype: textOf(ocrtype) || undefined,
    invoicetype: textOf(invoicetype) || undefined,
  }
  return uploadAddress('sysrun_savefile', place, server().edition === 'core' ? textOf(route) : '')
}

export async function takeFile(edited: EditedFile, file: File): Promise<void> {
  const { grid, column, row, inCell } = edited
  const settings = fieldOf(column).settings
  if (!isOfType(file.name, allowedTypes(column)))
    return toast.warning(asMarkup(aboutFile(file.name, '不允许上传')))
  const put = (value: string, heard?: unknown) => {
    dropComing(edited)
    return write(edited, value, heard)
  }
  const send = async () => {
    if (isOn(settings.base64)) {
      const picture = await fieldPicture(file, Number(settings.imgsize) || 200, inCell ? 1 : undefined)
      return picture && put(picture)
    }
    const uploadid = uuid()
    const options = { atttype: textOf(settings.atttype), uploadid }
    const upload = () => uploadFile<UploadReply & { result1?: unknown }>(addressOf(edited), file, options)
    const reply = await grid.pending.uploading(file.name, upload, row).catch((error: unknown) => {
      // Nobody sends it again: whoever still wants one picks it anew.
      void callOffUpload(uploadid).catch(console.warn)
      throw error
    })
    const stored = reply.result?.[0]
    if (!stored?.filename) throw new Error(getLang('文件上传失败'))
    await put(stored.filename, { ...stored, ocr: reply.result1 })
  }
  await withBusy('正在上传文件，请稍后...', () => grid.pending.during(send, row))
}

/** The phone app uploads the picture by itself. The user may have closed the editor when it arrives. */
export function askForPhoto(edited: EditedFile, type: Source): void {
  const { grid, column, row } = edited
  const { parent, pending } = grid
  const record = parent?.record
  const isLeft = () => parent?.record !== record
  async function take(
    file: AppFile,
    stored: Promise<StoredFile | undefined>,
    drop: () => void,
  ): Promise<void> {
    const photo: ComingPhoto = {
      edited,
      drop() {
        drop()
        void callOffUpload(file.id).catch(console.warn)
      },
    }
    comingPhotos.add(photo)
    try {
      const sent = await stored
      if (!sent) return
      if (isLeft()) return callOffLate({ id: file.id, file })
      dropComing(edited, photo)
      await grid.write(row, column, sent.filename, 'photographed')
    } catch (error) {
      tellFailure(error)
    } finally {
      comingPhotos.delete(photo)
    }
  }
  const receiver = askApp(
    { url: addressOf(edited), type, count: 1 },
    { pending, row, isLeft, take },
    parent?.scope,
  )
  // Scripts know the last one of a column by this name.
  Reflect.set(window, `upload_${column.key ?? ''}`, receiver)
}

export async function removeFile(edited: EditedFile): Promise<void> {
  const { grid, column, row } = edited
  const field = column.field ?? ''
  const fileid = textOf(row[field])
  if (!(await confirm('此操作将永久删除该文件, 是否继续?', '删除'))) return toast.note('删除取消')
  dropComing(edited)
  // A copied row has the file of its first one.
  const isShared = grid.boundRows.some((other) => other !== toRaw(row) && other[field] === fileid)
  if (!isShared && !isOn(fieldOf(column).settings.base64)) {
    try {
      accepted(await callOperation('sysrun_deletefile', { fileid, withsave: '1' }))
    } catch (error) {
      return void alertBox(failureText(error))
    }
    toast.done('删除成功')
  }
  // Another file may have come meanwhile.
  if (row[field] === fileid) await write(edited, '')
}

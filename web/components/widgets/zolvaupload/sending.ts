import { computed, nextTick, reactive, toRaw, type ComputedRef } from 'vue'
import { asMarkup } from '@/kit/escape'
import type { AppFile } from '@common/bridge'
import { callOffUpload, UnfinishedUpload, uploadFile, type StoredFile, type UploadReply } from '@/lib/files'
import { compressPicture } from '@/lib/files/pictures'
import { getFileType } from '@/lib/format/files'
import { uuid } from '@/lib/format/keys'
import { toast } from '@/lib/messages'
import { failureText, TransportError } from '@/lib/request/failure'
import { tellFailure } from '@/lib/tell-failure'
import { getLang } from '@/lib/translation'
import type { FileEdits } from '@/components/host/record/open-record'
import { rowNow } from '@/components/host/record/row-memory'
import { callOffFailed, callOffLate } from '@/components/host/record/uploads'
import { aboutFile, refusalOf } from './checks'
import { pictureEntry, uploadedEntry, type FileEntry } from './entries'
import { fieldPicture } from './field-picture'
import { beginUpload, endUpload, isOwnFile, tellProgress, type OwnFile, type Sending } from './progress'
import type { UploadSettings } from './settings'
import type { Upload } from './upload'

/** The files that are on their way to the server, and those that did not get there. */
export interface SendingFiles {
  readonly sending: Sending[]
  /** How many files were picked together. */
  filecount: number
  /** Takes files that were picked, dropped or pasted. */
  pick(files: readonly File[]): Promise<void>
  /** Follows what the phone app sends for the record of these edits. */
  follow(file: AppFile, stored: Promise<StoredFile | undefined>, key: string, edits: FileEdits): Promise<void>
  retry(sending: Sending): Promise<void>
  /** Gives up a file that failed. It may have arrived all the same: it stays on the page until the server has heard. */
  dismiss(sending: Sending): Promise<void>
  /** Gives up all that failed, together with what it was picked for. Those to be stored under the key stay. */
  dropFailed(key?: string): void
}

export function sending(
  self: () => Upload,
  onUploaded: (files: FileEntry[]) => void,
): Omit<SendingFiles, 'sending'> & { sending: ComputedRef<Sending[]> } {
  let last: Promise<unknown> = Promise.resolve()
  let waiting = 0

  /**
   * Files stand in the order in which they arrive: that is the one in which they were picked. Whoever gives up
   * waiting for one has given up those behind it, too.
   */
  function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    if (!waiting++) last = Promise.resolve()
    const done = last.then(work).finally(() => waiting--)
    last = done.catch((error: unknown) => {
      if (waiting && error instanceof TransportError && error.reason === 'late') throw error
    })
    return done
  }

  function send(one: OwnFile): Promise<void> {
    const upload = self()
    const { edits } = upload
    const { pending } = upload.form
    Object.assign(one, { part: 0, fault: '' })
    beginUpload(one)
    return pending.during(() => {
      const stored = pending.uploading(one.file.name, () => inTurn(() => store(upload, one)), one.row)
      return take(one, stored, edits).finally(() => endUpload(one))
    }, one.row)
  }

  /** Ends when the file is shown and its script has run, or when it can be seen to have failed. */
  async function take(one: Sending, stored: Promise<FileEntry | undefined>, edits: FileEdits): Promise<void> {
    const upload = self()
    const isLeft = () => upload.edits !== edits
    let isStored = false
    try {
      const entry = await stored
      isStored = true
      forget(one)
      if (!entry) return
      // Those of a class are filed under the key of their record.
      if (isLeft() && !upload.settings.isClass) return callOffLate(one)
      if (!upload.add(entry, one.key)) return
      await nextTick()
      await upload.afterupload?.(entry, upload.fileList, upload.filecount)
      onUploaded(upload.fileList)
    } catch (error) {
      console.error('附件上传失败', error)
      one.fault = failureText(error)
      toast.warning(asMarkup(getLang(one.fault)))
      // Another record is shown by now, which the file was not meant for.
      if (!isStored && (isLeft() || one.key !== upload.ownKey())) giveUp([one])
    }
  }

  function forget(sent: Sending): void {
    const { edits } = self()
    edits.sending = edits.sending.filter((one) => toRaw(one) !== toRaw(sent))
  }

  function giveUp(failed: readonly Sending[]): void {
    callOffFailed(failed)
    failed.forEach(forget)
  }

  /** Lines share a descriptor, or have copies of one. Their controls come and go with the pages of a card. */
  function isOwn({ config, row }: Sending): boolean {
    const upload = self()
    const isSame = toRaw(config) === toRaw(upload.config) || (row && config.key === upload.config.key)
    return Boolean(isSame) && (row && rowNow(row)) === toRaw(upload.row)
  }

  return {
    sending: computed(() => (self().edits.sending as Sending[]).filter(isOwn)),
    filecount: 0,

    async pick(files) {
      const upload = self()
      if (upload.isReadOnly || !files.length) return
      if (!upload.isOpen) return toast.warning('这里只能放一个文件，请先删除已有的文件')
      const { settings, config, row } = upload
      const wanted = settings.isClass ? files : files.slice(0, 1)
      upload.filecount = wanted.length
      const fit = wanted.filter((file) => {
        const refusal = refusalOf(file, settings)
        if (refusal !== undefined) toast.warning(asMarkup(getLang(refusal)))
        return refusal === undefined
      })
      if (settings.isPictureText) {
        for (const file of fit) await upload.form.pending.during(() => keepPicture(upload, file), row)
        return
      }
      const key = upload.ownKey()
      const begun = fit.map((file) =>
        reactive<OwnFile>({ id: uuid(), file, key, part: 0, fault: '', config, row }),
      )
      upload.edits.sending.push(...begun)
      await Promise.all(begun.map(send))
    },
    follow({ id, name }, stored, key, edits) {
      const { config, row } = self()
      const one = reactive<Sending>({ id, file: { name }, key, fault: '', isWithApp: true, config, row })
      edits.sending.push(one)
      self().filecount = 0
      const entry = stored.then((sent) => sent && uploadedEntry(sent))
      return take(one, entry, edits)
    },
    async retry(one) {
      if (!self().isReadOnly && isOwnFile(one)) await send(one)
    },
    async dismiss(one) {
      try {
        await callOffUpload(one.id)
        forget(one)
      } catch (error) {
        tellFailure(error)
      }
    },
    dropFailed(kept) {
      giveUp(self().sending.filter(({ fault, key }) => fault && key !== kept))
    },
  }
}

async function store(upload: Upload, one: OwnFile): Promise<FileEntry> {
  const { id, file, key } = one
  const address = upload.address('sysrun_savefile', key)
  const sent = await smaller(file, upload.settings)
  const reply = await uploadFile<UploadReply & { result1?: unknown }>(address, sent, {
    atttype: upload.settings.atttype,
    uploadid: id,
    onProgress(part) {
      one.part = part
      tellProgress()
    },
  }).catch((error: unknown) => {
    throw error instanceof UnfinishedUpload ? new Error(aboutFile(file.name, '上传失败')) : error
  })
  const row = reply.result?.[0]
  if (!row?.filename) throw new Error(aboutFile(file.name, '上传失败'))
  if (reply.msg) toast.note(reply.msg)
  return uploadedEntry(row, file.name, reply.result1)
}

async function keepPicture(upload: Upload, file: File): Promise<void> {
  const { edits } = upload
  try {
    const picture = await fieldPicture(file, upload.settings.imgsize)
    // Another record may be shown by now, which the picture was not meant for.
    if (!picture || upload.edits !== edits) return
    upload.setValue(picture)
    const entry = pictureEntry(upload.value)
    upload.fileList = [entry]
    await upload.afterupload?.(entry, upload.fileList, 1)
  } catch (error) {
    tellFailure(error)
  }
}

const largePicture = 2 * 1024 ** 2

async function smaller(file: File, { quality, ocrtype }: UploadSettings): Promise<File> {
  const isWanted = ocrtype === 'invoice' || (quality && file.size > largePicture)
  if (!isWanted || getFileType(file.name) !== 'image') return file
  // A picture that the browser can't read goes as it is.
  return compressPicture(file, quality || 0.6).catch(() => file)
}

import type { WritableComputedRef } from 'vue'
import { latest } from '@common/latest'
import { recordIn } from '@common/record-text'
import { storedFile } from '@/lib/files/reply'
import { alertBox, confirm, toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { accepted, callOperation, Refusal, resultRows } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { inOrder, listedEntry, pictureEntry, uploadedEntry, type FileEntry } from './entries'
import { fileListOf } from './file-list'
import { receiverOf } from './phone'
import type { Upload } from './upload'

/** The files that the server has. */
export interface Listing {
  fileList: FileEntry[]
  curupload?: FileEntry
  loading: boolean
  /** Why the list could not be loaded. */
  fault: string
  loadImageList(): Promise<void>
  /** Adds a stored file; false when another record has taken the place of the one that it belongs to. */
  add(entry: FileEntry, key: string): boolean
  /** Adds what was uploaded under the key from elsewhere. */
  take(reply: unknown, key: string): FileEntry | undefined
  /** The same for what scripts have the phone app upload: the reply, as text. Older apps don't name the file. */
  getAppFiles(text: string, id?: string): void
  remove(entry: FileEntry): Promise<void>
}

/** The files that the server has under a key, without those that the user has removed in this edit. */
async function filesUnder(upload: Upload, key: string): Promise<FileEntry[]> {
  const { settings, voucherno, field, edits } = upload
  const reply = await callOperation('sysrun_getfiles', {
    vo: voucherno,
    key,
    field,
    attclass: settings.isClass ? settings.classCode : '',
    atttype: settings.atttype,
    route: settings.route,
  })
  return resultRows(reply)
    .map(listedEntry)
    .filter(({ fileid }) => !edits.removed.includes(fileid))
}

export function listing(
  self: () => Upload,
): Omit<Listing, 'fileList'> & { fileList: WritableComputedRef<FileEntry[]> } {
  const newest = latest()

  function show(files: FileEntry[]): void {
    const { form, settings, row } = self()
    self().fileList = files
    const rule = form.attachment[`att_${settings.classCode || 'file'}`]
    if (settings.isClass && !row && rule && 'notempty' in rule) rule.data = files
  }

  return {
    fileList: fileListOf(self),
    curupload: undefined,
    loading: false,
    fault: '',

    async loadImageList() {
      const upload = self()
      const { settings, value, form } = upload
      const isAsked = Boolean(value) && !settings.isPictureText && !form.design
      upload.fault = ''
      upload.loading = isAsked
      if (!isAsked) {
        show(settings.isPictureText && value ? [pictureEntry(value)] : [])
        return newest.cancel()
      }
      const before = upload.fileList.map(({ fileid }) => fileid)
      try {
        const listed = await newest(filesUnder(upload, value))
        if (!listed) return
        const known = new Set([...before, ...listed.map(({ fileid }) => fileid)])
        // What arrived while the server was asked may be missing in its answer.
        const added = upload.fileList.filter(({ fileid }) => !known.has(fileid))
        if (upload.value === value) show([...inOrder(listed, settings), ...added])
      } catch (error) {
        upload.fault = failureText(error)
        if (error instanceof Refusal) void alertBox(upload.fault)
      }
      upload.loading = false
    },

    add(entry, key) {
      const upload = self()
      if (key !== upload.ownKey()) {
        // A record that was saved meanwhile has got the file with its new key.
        if (upload.settings.isClass) void upload.loadImageList()
        return false
      }
      upload.curupload = entry
      if (upload.value !== key) upload.setValue(key)
      // One that is sent again may be listed already, or have been removed meanwhile.
      const { fileid, name } = entry
      const isOther = (one: { fileid: string }) => one.fileid !== fileid
      const { edits } = upload
      edits.removed = edits.removed.filter((removed) => removed !== fileid)
      edits.added = [...edits.added.filter(isOther), { fileid, name, key }]
      show([...upload.fileList.filter(isOther), entry])
      return true
    },

    take(reply, key) {
      const entry = uploadedEntry(storedFile(reply))
      return self().add(entry, key) ? entry : undefined
    },

    getAppFiles(text, id = '') {
      const receiver = receiverOf(id)
      if (receiver) return receiver.getAppFiles(text, id)
      const upload = self()
      try {
        const entry = upload.take(recordIn(text), upload.ownKey())
        if (entry) void upload.afterupload?.(entry, upload.fileList, 0)
      } catch (error) {
        tellFailure(error)
      }
    },

    async remove(entry) {
      const upload = self()
      const { isClass, classCode, look, atttype, isPictureText } = upload.settings
      const { isOfRecord, edits } = upload
      if (!upload.mayRemove(entry)) return
      const asks = look !== 'names' || (isClass && !upload.path)
      if (asks && !(await confirm('此操作将永久删除该文件, 是否继续?', '删除'))) return toast.note('删除取消')
      if (upload.beforedelete?.(entry, upload.fileList, classCode) === false) return
      const { fileid } = entry
      if (!isPictureText) {
        try {
          const waitsForSave = isOfRecord && !edits.added.some((one) => one.fileid === fileid)
          const request = { fileid, atttype, ...(waitsForSave && { withsave: '1' }) }
          const ask = async () => accepted(await callOperation('sysrun_deletefile', request))
          await upload.form.pending.during(ask, upload.row)
        } catch (error) {
          return void alertBox(failureText(error))
        }
        toast.done('删除成功')
        // Another record may be shown by now, which never had the file.
        if (upload.edits !== edits || !upload.fileList.some((one) => one.fileid === fileid)) return
        // A single file is in its field, or not. Those of a class are not named one by one.
        if (isClass && isOfRecord) edits.removed.push(fileid)
      }
      show(isClass ? upload.fileList.filter((one) => one.fileid !== fileid) : [])
      if (!isClass) upload.setValue('')
      await upload.afterdelete?.(entry, upload.fileList, classCode)
    },
  }
}

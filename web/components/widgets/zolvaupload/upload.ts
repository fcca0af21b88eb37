import { computed, onBeforeUnmount, onMounted, ref, watch } from 'vue'
import type { AppFile, AppFileReceiver, AppUploadRequest } from '@common/bridge'
import { isOn, type ControlDescriptor } from '@common/design'
import { uploadtype } from '@/lib/environment'
import { archiveAddress, uploadAddress } from '@/lib/files/addresses'
import { uuid } from '@/lib/format/keys'
import { textOf } from '@/lib/format/text'
import { scriptScope } from '@/lib/scripts/library'
import type { Host, Row } from '@/components/host'
import { noFileEdits, type FileEdits } from '@/components/host/record/open-record'
import { memoryOf } from '@/components/host/record/row-memory'
import { isForm } from '@/components/host/record-key'
import type { FileEntry } from './entries'
import { addHooks, type UploadHooks } from './hooks'
import { listing, type Listing } from './listing'
import { download, isImage, openDocument, openPicture, picturesFrom } from './opening'
import { followChosen, fromApp } from './phone'
import { register } from './register'
import { sending, type SendingFiles } from './sending'
import { readSettings, type UploadSettings } from './settings'

export interface UploadProps {
  config: ControlDescriptor
  /** The key under which the files are stored, or the picture that the field holds itself. */
  modelValue?: unknown
  /** The record's field that has one file of its own. */
  field?: string
  formlock?: unknown
  /** Shown in a designer. */
  bdev?: boolean
  /** The line that the file belongs to, whose controls have the same names as those of the others. */
  row?: Row
  /** What the files belong to in place of the form's data model. */
  myvoucherno?: string
}

/** Tells whoever shows the control. */
export interface UploadEvents {
  value(value: string): void
  uploaded(files: FileEntry[]): void
}

/** An upload control. A plain reactive object: its scripts run as it, hosts and the phone app call it. */
export interface Upload extends UploadHooks, Listing, SendingFiles, AppFileReceiver {
  readonly config: ControlDescriptor
  readonly form: Host
  readonly settings: UploadSettings
  /** The record's field of a single file. */
  readonly field: string
  /** What the files belong to; empty in a designer, where nothing reaches the server. */
  readonly voucherno: string
  readonly isReadOnly: boolean
  mayRemove(entry: FileEntry): boolean
  /** A single file is there, or on its way, or the server has not told yet whether there is one. */
  readonly isFull: boolean
  /** It takes another file. */
  readonly isOpen: boolean
  /** The line that it stands in. */
  readonly row?: Row
  readonly classCode?: string
  lacks(key: unknown): boolean
  /** Its files are the record's: what the user does with them is part of the record's edit. */
  readonly isOfRecord: boolean
  /** What has been done to the record's files; a control that belongs to no record has its own. */
  readonly edits: FileEdits
  /**
   * The program that picks the files on phones; empty for the browser's own chooser. It uploads them, and the page never
   * has them: pictures that a field holds itself are chosen by the browser.
   */
  readonly path: ReturnType<typeof uploadtype>
  /** The value as the control knows it, before its form has drawn it again. */
  value: string
  /** False while the next change of the value is expected from here: the host sets it to true. */
  allowreload: boolean
  /** The key of a single file. */
  singlekey: string
  /** What the image viewer goes through. */
  previewList: string[]
  videourl: string

  setValue(value: string): void
  /** The key that the next file is stored under. */
  ownKey(): string
  address(operation: Parameters<typeof uploadAddress>[0], key: string): string
  open(entry: FileEntry): void
  showPreview(entry: FileEntry): void
  download(entry: FileEntry): void
  downloadAll(): void
  /** Asks the phone app to take or pick pictures and to upload them. */
  doAppUpload(type: AppUploadRequest['type']): void
}

export function createUpload(host: Host, given: Readonly<UploadProps>, events: UploadEvents): Upload {
  const first = textOf(given.modelValue)
  /** The value that came from here last: the same one coming back is no other record. */
  let reported: string | undefined
  const isDesigned = () => Boolean(given.bdev) || host.design
  const ownEdits = ref(noFileEdits())

  const upload = scriptScope({
    form: host,
    value: first,
    singlekey: '',
    allowreload: true,
    previewList: [],
    videourl: '',
    config: computed(() => given.config),
    settings: computed(() => readSettings(given.config)),
    field: computed(() => given.field ?? ''),
    voucherno: computed(() => (isDesigned() ? '' : given.myvoucherno || host.voucherinfo.voucherno)),
    isReadOnly: computed(() => isDesigned() || isLocked(host, given, upload.settings)),
    // Approvers add files to those of the record, and take back their own.
    mayRemove: ({ maker }: FileEntry) =>
      !upload.isReadOnly &&
      !(
        host.isapproving &&
        upload.isOfRecord &&
        upload.settings.isClass &&
        maker !== host.loginInfo.loginName
      ),
    isFull: computed(() => {
      const { settings, fileList, sending, loading, fault } = upload
      return !settings.isClass && (fileList.length + sending.length > 0 || loading || fault !== '')
    }),
    isOpen: computed(() => !upload.isReadOnly && !upload.isFull),
    row: computed(() => given.row),
    classCode: computed(() => (upload.settings.isClass ? upload.settings.classCode : undefined)),
    isOfRecord: computed(() => given.myvoucherno === undefined && isForm(host)),
    edits: computed(() => (upload.isOfRecord ? host.fileedits : ownEdits.value)),
    path: computed(() => {
      const { h5upload, isPictureText } = upload.settings
      return !host.ismobile || h5upload || isPictureText ? '' : uploadtype()
    }),
    ...listing(() => upload),
    ...sending(() => upload, events.uploaded),

    lacks(key: unknown) {
      const { value, loading, fault, fileList } = upload
      return value === textOf(key) && !loading && !fault && !fileList.length
    },
    setValue(value: string) {
      upload.value = value
      reported = value
      upload.allowreload = false
      events.value(value)
    },
    ownKey() {
      if (isDesigned()) return ''
      if (!upload.settings.isClass) {
        // The field names no file but something that other records may hold too: they would all show the new one.
        if (upload.lacks(upload.singlekey)) upload.singlekey = uuid()
        return upload.singlekey
      }
      // A line gets it with its first file, since the key alone would make a blank line one to save.
      if (upload.row) return upload.value || (memoryOf(upload.row).filekey ??= uuid())
      if (!upload.value && !upload.isReadOnly) upload.setValue(uuid())
      return upload.value
    },
    address(operation: Parameters<typeof uploadAddress>[0], key: string) {
      const { isClass, classCode, ocrtype, cardtype, invoicetype, atttype, route } = upload.settings
      const place = {
        key,
        ...(isClass && { attclass: classCode }),
        ocrtype: ocrtype === 'ocrcard' ? `${ocrtype}&${cardtype}` : ocrtype,
        vo: upload.voucherno,
        field: upload.field,
        atttype,
        invoicetype,
      }
      return uploadAddress(operation, place, route)
    },

    open(entry: FileEntry) {
      if (!isImage(entry)) return upload.showPreview(entry)
      if (upload.itemclick?.(entry) === false) return
      upload.previewList = picturesFrom(entry, upload.fileList)
      openPicture(entry, upload.previewList)
    },
    showPreview(entry: FileEntry) {
      if (upload.itemclick?.(entry) === false) return
      const { atttype, route } = upload.settings
      const storage = { onFileServer: host.storetype === 'ftp', atttype, route }
      upload.videourl = openDocument(host, entry, storage).video ?? ''
    },
    doAppUpload: (type: AppUploadRequest['type']) => fromApp(upload, type),
    takeChosen: (files: AppFile[]) => followChosen(upload, files),
    download,
    downloadAll() {
      const { isClass, classCode, route } = upload.settings
      window.open(archiveAddress(upload.ownKey(), isClass ? classCode : '', route))
    },
  }) as Upload
  // The control may have left the page while a file of its own was not there yet.
  upload.singlekey = upload.sending[0]?.key || first || uuid()

  watch([() => textOf(given.modelValue), () => upload.edits], ([value, edits], [, former]) => {
    // Other people change the files of a record too: once it is loaded anew, they are read again under the same key.
    const isOwn = edits === former && value === reported && !upload.allowreload
    reported = undefined
    upload.allowreload = true
    upload.value = value
    if (!upload.settings.isClass) upload.singlekey = value || uuid()
    if (isOwn) return
    upload.dropFailed(value)
    void upload.loadImageList()
  })
  // A new record gets its key at once: all its attachments are filed under the same one.
  watch(
    () => upload.settings.isClass && !upload.isReadOnly && !upload.value,
    (lacksKey) => lacksKey && upload.ownKey(),
    { flush: 'post', immediate: true },
  )

  let leave = () => {}
  onMounted(() => {
    leave = register(host, upload, { isDesigned: isDesigned(), isOfRecord: upload.isOfRecord })
    addHooks(upload, given.config)
    // The record may be there before its controls are.
    if (first && upload.value === first) void upload.loadImageList()
  })
  onBeforeUnmount(() => {
    leave()
    // Those of a record wait for the next control of their field.
    if (!upload.isOfRecord) upload.dropFailed()
  })
  return upload
}

/** Files are locked with their form, but for what an approver may add. */
function isLocked(
  { isapproving, vostate }: Host,
  { config, formlock, myvoucherno }: UploadProps,
  { disabled, isClass }: UploadSettings,
): boolean {
  if (disabled) return true
  if (!isapproving) return Boolean(formlock)
  if (myvoucherno) return false
  return vostate !== 'edit' || !(isClass || isOn(config.approveeditable))
}

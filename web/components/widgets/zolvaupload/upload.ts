import { computed, onBeforeUnmount, onMounted, reactive, watch } from 'vue'
import type { AppUploadRequest } from '@common/bridge'
import { isOn, type ControlDescriptor } from '@common/design'
import { uploadtype } from '@/lib/environment'
import { archiveAddress, uploadAddress } from '@/lib/files/addresses'
import { uuid } from '@/lib/format/keys'
import { textOf } from '@/lib/format/text'
import { library } from '@/lib/scripts/library'
import type { Host } from '@/components/host'
import type { FileEntry } from './entries'
import { addHooks, type UploadHooks } from './hooks'
import { listing, type Listing } from './listing'
import { download, isImage, openDocument, openPicture, picturesFrom } from './opening'
import { askApp } from './phone'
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
  /** The file is that of one line among others, whose controls have the same name. */
  isInLine?: boolean
  /** What the files belong to in place of the form's data model. */
  myvoucherno?: string
}

/** Tells whoever shows the control. */
export interface UploadEvents {
  value(value: string): void
  uploaded(files: FileEntry[]): void
}

/** An upload control. A plain reactive object: its scripts run as it, hosts and the phone app call it. */
export interface Upload extends UploadHooks, Listing, SendingFiles {
  readonly config: ControlDescriptor
  readonly form: Host
  readonly settings: UploadSettings
  /** The record's field of a single file. */
  readonly field: string
  /** What the files belong to; empty in a designer, where nothing reaches the server. */
  readonly voucherno: string
  readonly isReadOnly: boolean
  /** The program that picks the files on phones; empty for the browser's own chooser. */
  readonly path: ReturnType<typeof uploadtype>
  /** The value as the control knows it, before its form has drawn it again. */
  value: string
  /** False while the next change of the value is expected from here: the host sets it to true. */
  allowreload: boolean
  /** The key of a single file. */
  singlekey: string
  /** The key that the phone app was last asked to upload under. */
  appkey: string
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

  const plain: object = Object.assign(Object.create(library) as object, {
    form: host,
    value: first,
    singlekey: uuid(),
    appkey: '',
    allowreload: true,
    previewList: [],
    videourl: '',
    config: computed(() => given.config),
    settings: computed(() => readSettings(given.config)),
    field: computed(() => given.field ?? ''),
    voucherno: computed(() => (isDesigned() ? '' : given.myvoucherno || host.voucherinfo.voucherno)),
    isReadOnly: computed(() => isDesigned() || isLocked(host, given, upload.settings)),
    path: computed(() => (!host.ismobile || upload.settings.h5upload ? '' : uploadtype())),
    ...listing(() => upload),
    ...sending(() => upload, events.uploaded),

    setValue(value: string) {
      upload.value = value
      reported = value
      upload.allowreload = false
      events.value(value)
    },
    ownKey() {
      if (isDesigned()) return ''
      if (!upload.settings.isClass) return upload.singlekey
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
    doAppUpload: (type: AppUploadRequest['type']) => askApp(upload, type),
    download,
    downloadAll() {
      const { isClass, classCode, route } = upload.settings
      window.open(archiveAddress(upload.ownKey(), isClass ? classCode : '', route))
    },
  })
  const upload = reactive(plain) as Upload

  watch(
    () => textOf(given.modelValue),
    (value) => {
      const isOwn = value === reported && !upload.allowreload
      reported = undefined
      upload.allowreload = true
      upload.value = value
      if (!upload.settings.isClass) upload.singlekey = value || uuid()
      if (isOwn) return
      upload.dropFailed()
      void upload.loadImageList()
    },
  )
  // A new record gets its key at once: all its attachments are filed under the same one.
  watch(
    () => upload.settings.isClass && !upload.isReadOnly && !upload.value,
    (lacksKey) => lacksKey && upload.ownKey(),
    { flush: 'post', immediate: true },
  )

  let leave = () => {}
  onMounted(() => {
    leave = register(host, upload, { isDesigned: isDesigned(), isInLine: given.isInLine ?? false })
    addHooks(upload, given.config)
    // The record may be there before its controls are.
    if (first && upload.value === first) void upload.loadImageList()
  })
  onBeforeUnmount(() => leave())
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

import { computed, watch } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { pictureTypes } from '@/kit/richtext/pictures'
import { uuid } from '@/lib/format/keys'
import type { Host, HostFeature } from '@/components/host'
import { uploadFaults } from '@/components/host/record/uploads'
import type { Upload } from '@/components/widgets/zolvaupload/upload'
import type { Delivery } from './delivery'
import type { DraftState } from './draft'
import type { People } from './people'

export const uploadConfig: ControlDescriptor = {
  type: 'upload',
  name: 'upload_1664269163548',
  title: '附件',
  visible: true,
  options: {
    atttype: 'mail',
    maxsize: 25,
    disabled: false,
    multiple: true,
    width: 100,
    height: 100,
    classcode: '01',
    classname: '附件',
    listtype: '',
  },
}

const uploadOf = (host: Host) => host.attachment.upload_01 as Upload | undefined

/** What keeps the mail from being sent. */
export const fileFaults = (host: Host) => uploadFaults(uploadOf(host)?.sending)

/** The names of the attachments that the writer sees, by their ids, as JSON text; empty while the list is changing. */
export function shownFiles(host: Host & DraftState): string {
  const upload = uploadOf(host)
  if (upload?.value !== host.mailinfo.keyid || upload.loading || upload.sending.length) return ''
  return JSON.stringify(Object.fromEntries(upload.fileList.map(({ fileid, name }) => [fileid, name])))
}

export const listFiles = async (host: Host) => uploadOf(host)?.loadImageList()

/**
 * Until a copy is stored, its page shows the files of the copied mail, unless it answers that. Those stay as they are: before the first change
 * the copy is stored and gets files of its own.
 */
export interface Files {
  /** An answer shows none of the files that it answers. */
  filesKey: string
  /** Attaches what was dropped or pasted anywhere on the page. The text takes pictures itself. */
  attach(event: DragEvent | ClipboardEvent): void
}

export const files: HostFeature<Files, DraftState & People & Delivery> = (host) => {
  function guard(upload: Upload): void {
    const { pick, remove, doAppUpload } = upload

    upload.pick = async (picked) => {
      if (await host.ownKey()) await pick(picked)
    }
    upload.doAppUpload = async (type) => {
      if (await host.ownKey()) doAppUpload(type)
    }
    upload.remove = async (file) => {
      const { keyid } = host.mailinfo
      const same = ({ name, size }: typeof file) => name === file.name && size === file.size
      const place = upload.fileList.filter(same).findIndex(({ fileid }) => fileid === file.fileid)
      if (!(await host.ownKey())) return
      if (host.mailinfo.keyid === keyid) return remove(file)
      await upload.loadImageList()
      const own = upload.fileList.filter(same)[place]
      if (own) await remove(own)
    }
  }
  watch(
    () => uploadOf(host),
    (control) => control && guard(control),
  )
  // Those of the phone app come at any time.
  watch(
    () => host.bwritenew === '1' && !host.savedAt && Boolean(uploadOf(host)?.fileList.length),
    (isLoose) => (host.hasLooseFiles ||= isLoose),
  )
  const ofAnswer = uuid()
  return {
    filesKey: computed(() => (host.source.type === 'remail' ? ofAnswer : host.mailinfo.keyid)),
    attach(event) {
      const isDrop = 'dataTransfer' in event
      const given = isDrop ? event.dataTransfer : event.clipboardData
      const place = event.target instanceof Element ? event.target : undefined
      // Copied cells are text and a picture: the text is meant.
      if (!given?.files.length || place?.closest('.zolvaupload') || (!isDrop && given.getData('text'))) return
      const isText = Boolean(place?.closest('.ql-editor'))
      const attached = [...given.files].filter(({ type }) => !isText || !pictureTypes.includes(type))
      // The browser would leave the page for a dropped file.
      if (isDrop || attached.length) event.preventDefault()
      if (attached.length) void uploadOf(host)?.pick(attached)
    },
  }
}

import type { ControlDescriptor } from '@common/design'
import type { Host } from '@/components/host'
import { scriptsOn } from '@/components/host/scripts'
import type { FileEntry } from './entries'
import { uploadEvents } from './events'

/** The scripts of a design, as methods of the control. */
export interface UploadHooks {
  afterupload?(file: FileEntry, fileList: FileEntry[], fileCount: number): unknown
  /** False keeps the file from being shown. */
  itemclick?(data: FileEntry): unknown
  afterdelete?(file: FileEntry, fileList: FileEntry[], classcode: string): unknown
  /** False keeps the file. */
  beforedelete?(file: FileEntry, fileList: FileEntry[], classcode: string): unknown
}

/** Makes the methods. A broken script is shown to the user and leaves the others as they are. */
export function addHooks(control: UploadHooks & { form: Host }, config: ControlDescriptor): void {
  const methods = scriptsOn(control.form, uploadEvents, config, {
    owner: config.name ?? 'upload',
    host: control,
  })
  Object.assign(control, methods)
}

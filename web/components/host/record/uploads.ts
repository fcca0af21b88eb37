import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, rowControls, type ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { say, typed } from '@common/sentence'
import { callOffUpload } from '@/lib/files'
import { knownOf } from '@/lib/identity'
import { toast } from '@/lib/messages'
import { getLang } from '@/lib/translation'
import { isClosedToApprover } from '../approval/step-rules'
import type { Host, Row } from '../host'
import { itemsOn } from '../items'
import { hiddenInLines, identityOf, inputsOnPage } from '../on-page'
import type { UploadControl } from '../registries'
import type { FileEdits } from './open-record'
import type { SavedBody } from './request'
import { rowNow } from './row-memory'

/** A file and the control that sends it, which may leave the page meanwhile. */
export interface SentFile {
  /** By which the server knows it, also when it is sent again. */
  id: string
  file: { name: string }
  /** What went wrong. */
  fault: string
  /** The phone app sends it, and asks before it is given up. */
  isWithApp?: boolean
  config: ControlDescriptor
  /** The line that the control stands in. */
  row?: Row
}

const controlsOn = knownOf(() => new Set<UploadControl>())

/** The upload controls on the page that hold files of the record, whatever names they share. */
export const uploadsOf = (host: Host): UploadControl[] => [...controlsOn(host)]

/** Gives what ends the entry. */
export function enterUpload(host: Host, control: UploadControl): () => void {
  const known = controlsOn(host).add(control)
  return () => known.delete(control)
}

/** The field that knows the files: a single one its own, all classes of files that of the record. */
export const fileFieldOf = ({ field = '', options }: ControlDescriptor): string =>
  isOn(options?.multiple) ? 'vofileid' : field

/** Whether a field of the head has no file. It may name one that is gone. */
export const lacksFile = (host: Host, field: string): boolean =>
  isWithout(host, host.data[field], ({ config, row }) => !row && fileFieldOf(config) === field)

/** A hidden document keeps what stands around it on the page: nobody can attach a file there. */
export function areHidden(host: Host, uploads: readonly UploadControl[]): boolean {
  const configs = uploads.map(({ config }) => config)
  return configs.length > 0 && !inputsOnPage(host, configs).length
}

const isWithout = (host: Host, key: unknown, isOwn: (control: UploadControl) => boolean): boolean =>
  isBlank(key) || uploadsOf(host).some((control) => isOwn(control) && control.lacks?.(key))

/** Files that lines have to have and a save would leave out, each with the place of its line. */
export function missingLineFiles(
  host: Host,
  bodies: readonly SavedBody[],
): { title: string; place: number }[] {
  const designed = [...rowControls(host.repeaters)].filter(([control]) => fieldOf(control).holds === 'file')
  const drawn = itemsOn(host, true)
  const isHidden = hiddenInLines(host)

  /** Scripts of cards may ask for a file in some lines alone. Where none is drawn, it is asked for if all others need it. */
  function isRequired(file: ControlDescriptor, line: Row): boolean {
    const copies = drawn.filter(({ config }) => identityOf(config) === identityOf(file))
    const own = copies.filter(({ formdata }) => toRaw(formdata) === toRaw(line))
    const asking = own.length ? own : [{ config: file }, ...copies]
    return asking.every(({ config }) => fieldOf(config).isRequired)
  }
  const lacks = (line: Row, file: ControlDescriptor) =>
    isWithout(
      host,
      line[fileFieldOf(file)],
      (control) => toRaw(control.row) === toRaw(line) && identityOf(control.config) === identityOf(file),
    )

  return bodies.flatMap(({ name, rows }) => {
    const items = host.bodyitems[name]?.items ?? {}
    const takesFile = (file: ControlDescriptor) =>
      fileFieldOf(file) in items && !isClosedToApprover(host, fileFieldOf(file), name)
    const own = designed.flatMap(([file, body]) => (body === name.toLowerCase() ? [file] : []))
    const files = inputsOnPage(host, own).filter(takesFile)
    return rows.flatMap(({ row, place }) =>
      files
        .filter((file) => !isHidden(row, file) && isRequired(file, row) && lacks(row, file))
        .map(({ title = '' }) => ({ title, place })),
    )
  })
}

/** Files that failed leave the page with what they were picked for. */
export function callOffFailed(files: readonly SentFile[]): void {
  for (const { id, fault } of files) if (fault) void callOffUpload(id).catch(console.warn)
}

/** It has arrived, but the record that names it has left the page without it. */
export function callOffLate({ id, file }: Pick<SentFile, 'id' | 'file'>): void {
  toast.warning(say`“${typed(file.name)}”上传完成时单据已经切换，文件没有保存`)
  void callOffUpload(id).catch(console.warn)
}

/** An edit is given up, but the files that came with it were stored at once. Some people want them. */
export function tellKeptFiles({ data }: Host, { added, removed }: FileEdits): void {
  const kept = added.filter(({ fileid, key }) => key === String(data.vofileid) && !removed.includes(fileid))
  if (!kept.length) return
  const names = kept.map(({ name }) => typed(name))
  toast.warning(say`刚才上传的附件仍在单据中：${names}。传错的请修改单据后删除`, 8000)
}

/** What is told in place of saving or sending: what goes would lack files that the user sees on the page. */
export const uploadFaults = (files: readonly Pick<SentFile, 'file' | 'fault'>[] = []): string[] =>
  files.map(({ file, fault }) => getLang(fault ? failed : late).replace('{0}', () => file.name))

const failed = '附件“{0}”没有上传成功，请先重新上传或移除'
const late = '附件“{0}”还没有上传完，请检查网络，稍后再试'

/** Files that are not on the server. What is hidden, or stood in a line that is gone, holds up nothing. */
export function unsentFiles(host: Host, bodies: readonly SavedBody[]): SentFile[] {
  const sending = host.fileedits?.sending ?? []
  if (!sending.length) return []
  const lines = new Set(bodies.flatMap(({ all }) => all.map(toRaw)))
  const isHidden = hiddenInLines(host)
  return sending.filter(({ config, row }) =>
    row ? lines.has(rowNow(row)) && !isHidden(rowNow(row), config) : inputsOnPage(host, [config]).length > 0,
  )
}

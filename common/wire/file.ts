/** A file as the server lists it. */
export interface ListedFile {
  filename?: string
  filename1?: string
  url?: string
  fileid?: string
  maker?: string
  downloadurl?: string
  ddate?: string
  size?: number
}

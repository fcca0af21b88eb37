import type { Component } from 'vue'

/**
 * What the app needs of the phone around it. `index.ts` chooses the implementation: `browser/` does what a browser can
 * do. Operations that fail reject, and callers decide what to show; an operation that
 * the user cancels ends without a result.
 *
 * Files are named by a path, which an `<img>` and a `<video>` can show too.
 */
export interface Device {
  storage: SharedStorage
  clock: Clock
  net: Net
  files: Files
  media: Media
  scanner: Scanner
  bluetooth: Bluetooth
  database: Database
  place: Place
  push: Push
  signals: Signals
  phone: Phone
  /** Fetches what the layer has not needed yet, so that it is there without a connection too. */
  loadParts(): Promise<void>
  /** What the layer shows by itself is Chinese, and goes through this. */
  translateBy(translate: (text: string) => string): void
  /** Shows testers that the app is in test mode, and what is played there. */
  testPanel?: Component
}

export type Stop = () => void

/** Reads at once. What was never written reads as the empty text. */
export interface Storage {
  get(key: string): string
  set(key: string, value: string): void
  remove(key: string): void
}

/** What pages of the app share when several are open, as in the tabs of a browser. */
export interface SharedStorage extends Storage {
  secure: Storage
  /** Who is signed in here, in the app and in the web client beside it. */
  user: {
    /** Empty without one. */
    get(): string
    /** `date` is today, as "yyyy/MM/dd". */
    set(code: string, session: string, date: string): void
    /** With whatever the web client keeps for them. */
    forget(): void
  }
  /** Another page of the app has changed something. */
  onChange(handler: () => void): Stop
  /** For work that only one may do at a time. It ends with the page; there is nothing to end while another is at it. */
  claim(work: string): Promise<Stop | undefined>
}

/** The one clock of the app, which testers can set. Its timers follow it. */
export interface Clock {
  now(): Date
  after(milliseconds: number, work: () => void): Stop
  every(milliseconds: number, work: () => void): Stop
}

export interface Net {
  /** Any status is an answer; only a lost connection, or one that stands still for 60 seconds, rejects. */
  request(
    method: 'GET' | 'POST',
    url: string,
    params?: Params,
    options?: { format?: 'form' | 'json'; headers?: Record<string, string> },
  ): Promise<NetAnswer>
  isOnline(): boolean
  /** Where this program was loaded from, when that is a platform server; empty in a package. Ends in "/". */
  ownServer: string
  onChange(handler: (isOnline: boolean) => void): Stop
}

export type Params = Record<string, unknown>

export interface NetAnswer {
  status: number
  body: string
}

export interface Files {
  /** The text of any answer; rejects like a request. The file's own part is named "file" unless told otherwise. */
  upload(url: string, path: string, options?: UploadOptions): Promise<string>
  download(url: string): Promise<{ status: number; path: string }>
  readBase64(path: string): Promise<string>
  /** False where only another tap may open it: browsers forget the last one after some seconds. */
  openDocument(path: string, options?: { showMenu?: boolean }): Promise<boolean>
  /** What the file is called, as its user knows it. */
  nameOf(path: string): string
  /** Lets go of files that nobody shows or sends any more. */
  release(paths: string[]): void
  /** Puts a copy under this name where it outlives the app. */
  keep(name: string, path: string): Promise<void>
  /** A new path to that copy; none once it was dropped. */
  findKept(name: string): Promise<string | undefined>
  drop(name: string): Promise<void>
}

export interface UploadOptions {
  part?: string
  fields?: Record<string, string>
  headers?: Record<string, string>
}

export interface Media {
  takePhoto(): Promise<string | undefined>
  pickPictures(options?: PictureOptions): Promise<string[]>
  pickVideo(from: 'camera' | 'any'): Promise<string | undefined>
  preview(paths: string[], start?: number): void
}

export interface PictureOptions {
  /** 6 unless told otherwise. */
  count?: number
  /** Whether the camera is offered beside the album. */
  camera?: boolean
  compressed?: boolean
}

export interface Scanner {
  /** Shows the view over everything; without a result when the user closes it. */
  scan(): Promise<string | undefined>
  /** The camera view with its torch: prop `tip`, event `scanned`. */
  view: Component<{ tip?: string; onScanned?: (code: string) => void }>
  /** The built-in barcode reader of work phones: it broadcasts `action`, with the code as the text `extra`. */
  listen(action: string, extra: string, handler: (code: string) => void): Stop
}

/** Bluetooth LE. UUIDs have their long form. */
export interface Bluetooth {
  /** Not every browser can reach Bluetooth devices. */
  isAvailable(): boolean
  open(): Promise<void>
  close(): Promise<void>
  isOpen(): Promise<boolean>
  /**
   * Reports devices until it is stopped. A browser has its user choose one, which takes as long as they take, and ends
   * without a result when they choose none. Only these services can be used there.
   */
  discover(found: (device: BluetoothDevice) => void, services: string[]): Promise<Stop | undefined>
  connect(deviceId: string): Promise<void>
  disconnect(deviceId: string): Promise<void>
  onLost(handler: (deviceId: string) => void): Stop
  services(deviceId: string): Promise<string[]>
  characteristics(deviceId: string, service: string): Promise<Characteristic[]>
  write(deviceId: string, service: string, characteristic: string, bytes: Uint8Array): Promise<void>
}

export interface BluetoothDevice {
  deviceId: string
  name: string
}

export interface Characteristic {
  uuid: string
  properties: { read: boolean; write: boolean; writeNoResponse: boolean; notify: boolean }
}

/** SQLite databases, each named by its file. */
export interface Database {
  open(file: string): Promise<void>
  isOpen(file: string): boolean
  close(file: string): Promise<void>
  select(file: string, sql: string, values?: SqlValue[]): Promise<Row[]>
  execute(file: string, sql: string, values?: SqlValue[]): Promise<void>
  /** Undoes everything that `work` did when it rejects. */
  transaction<T>(file: string, work: () => Promise<T>): Promise<T>
  /** One use after the other: `work` starts when all earlier ones have ended. */
  inTurn<T>(work: () => Promise<T>): Promise<T>
}

export type SqlValue = string | number | null
export type Row = Record<string, SqlValue>

export interface Place {
  /**
   * Where the phone is now, in latitude and longitude as Chinese maps measure them (GCJ-02). Rejects with a reason that
   * the user can read.
   */
  get(): Promise<Position>
  /** Draws a map around one marker; props `latitude`, `longitude`, `title`. */
  map: Component<MapProps>
}

export interface MapProps {
  latitude: number
  longitude: number
  title?: string
}

export interface Position {
  latitude: number
  longitude: number
  /** How many metres it may be off. */
  accuracy: number
  province: string
  city: string
  district: string
  street: string
  number: string
}

export interface Push {
  clientId(): Promise<string>
  onReceive(handler: (notice: PushNotice) => void): Stop
  onTap(handler: (notice: PushNotice) => void): Stop
  /** Android: how notices of this channel announce themselves. */
  addChannel(id: string, name: string, sound: string): void
  /** The number on the app's icon. */
  setBadge(count: number): void
}

export interface PushNotice {
  title: string
  [more: string]: unknown
}

export interface Signals {
  /** The phone's notification sound, once. */
  playSound(): Promise<void>
  vibrate(milliseconds: number): void
}

export interface Phone {
  brand: string
  model: string
  /** "ios", "macos", "android", "windows"… */
  system: string
  /** In which its user reads, such as "zh-CN". */
  language: string
  appVersion: string
  copy(text: string): Promise<void>
  dial(number: string): void
  /** Does nothing where the orientation can't be locked. */
  lockOrientation(orientation: 'portrait' | 'landscape'): void
  /**
   * Hands a downloaded package to the system's installer, which asks the user and checks the signature. Not there where
   * each start brings the newest version.
   */
  install?(path: string): Promise<void>
  restart(): void
  quit(): void
  isForeground(): boolean
  onForegroundChange(handler: (isForeground: boolean) => void): Stop
  /** What the user reads when the app asks for a permission. */
  explainPermissions(explanations: Record<string, { title: string; text: string }>): void
}

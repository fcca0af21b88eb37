// For processes of the server. Some work never ends by itself, and keeps them from noticing that the server was killed: so
// a thread of its own looks.
import { isMainThread, Worker, workerData } from 'node:worker_threads'

const self = new URL(import.meta.url)

/** Ends this process when the server is gone, which has started it. */
export function endWithServer(server = process.ppid) {
  new Worker(self, { workerData: { server }, execArgv: [] }).unref()
}

/** @type {{ server?: number } | null} */
const watched = isMainThread ? null : workerData
if (watched?.server)
  setInterval(() => process.ppid === watched.server || process.kill(process.pid, 'SIGKILL'), 250)

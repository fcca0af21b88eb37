// A thread that sends one request again and again until it is told to stop, and says how long it took at worst.
import { setTimeout } from 'node:timers/promises'
import { parentPort, workerData } from 'node:worker_threads'

const { url, ...request } = workerData
let longest = 0
let isOver = false
parentPort?.once('message', () => (isOver = true))
while (!isOver) {
  const start = performance.now()
  await (await fetch(url, request)).arrayBuffer()
  longest = Math.max(longest, performance.now() - start)
  await setTimeout(5)
}
parentPort?.postMessage(longest)

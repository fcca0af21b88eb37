import { v1 } from 'uuid'
import { childLists, type ControlDescriptor } from '@common/design'

const numbersPerSecond = 99_999

/** Makes the keys of control descriptors: the second, "_" and a number that this page did not use in it yet. */
export function keyMaker(now: () => number, random: () => number): () => string {
  let second = 0
  const used = new Set<number>()
  return () => {
    const current = Math.floor(now() / 1000) * 1000
    if (current > second || used.size === numbersPerSecond) {
      second = Math.max(current, second + 1000)
      used.clear()
    }
    let number
    do number = 1 + Math.floor(random() * numbersPerSecond)
    while (used.has(number))
    used.add(number)
    return `${second}_${number}`
  }
}

export const newKey = keyMaker(Date.now, Math.random)

/** Gives copied descriptors and all they contain fresh keys and names, in place. */
export function setKeys(controls: ControlDescriptor[]): void {
  renewKeys(controls, newKey)
}

export function renewKeys(controls: ControlDescriptor[], makeKey: () => string): void {
  for (const control of controls) {
    const key = makeKey()
    if (control.key) control.key = key
    if (control.name && control.type) control.name = `${control.type}_${key}`
    for (const children of childLists(control)) renewKeys(children, makeKey)
  }
}

/** A time-based (version 1) UUID. */
export function uuid(): string {
  return v1()
}

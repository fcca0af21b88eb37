import { computed, type ComputedRef } from 'vue'

/**
 * What a widget hands to the library that draws it. It stays the same object while its content is the same, as after a
 * refresh that brought nothing new: the library would draw all anew, and the user lose what he has opened or moved.
 */
export function steady<Value>(read: () => Value): ComputedRef<Value> {
  let content: string | undefined
  return computed<Value>((before) => {
    const value = read()
    const now = JSON.stringify(value)
    if (before !== undefined && now === content) return before
    content = now
    return value
  })
}

/** What is read when it is first asked for, and then known. */
export function once<Value extends object>(read: () => Value): () => Value {
  let value: Value | undefined
  return () => (value ??= read())
}

/** Gives names their colours. One that a filter has taken away comes back with the colour that it had. */
export function steadyColours() {
  const known = new Map<string, string>()
  return (names: readonly string[], palette: readonly string[]): string[] => {
    const free = new Set(palette)
    const kept = names.map((name) => {
      const colour = known.get(name)
      return colour !== undefined && free.delete(colour) ? colour : undefined
    })
    return names.map((name, at) => {
      const [next] = free
      const colour = kept[at] ?? next ?? palette[at % palette.length] ?? ''
      free.delete(colour)
      known.set(name, colour)
      return colour
    })
  }
}

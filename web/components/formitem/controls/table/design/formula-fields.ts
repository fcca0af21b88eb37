/** Every name that a formula has between braces, in order. */
export const formulafieldlist = (formula: string): string[] =>
  Array.from(formula.matchAll(/\{([^}]*)\}/g), ([, name = '']) => name)

/** How the user reads the few texts that the kit has itself. Whoever knows the language sets it. */
export const words = {
  isChinese: () => true,
  translate: (text: string) => text,
}

/** People type their code in whatever letters, and no two of a company differ in these alone. */
export const isSameCode = (one: string, other: string): boolean => one.toLowerCase() === other.toLowerCase()

/** What somebody has typed to sign in, as the server writes it. */
export const codeAsKept = (typed: string, kept = ''): string => (isSameCode(typed, kept) ? kept : typed)

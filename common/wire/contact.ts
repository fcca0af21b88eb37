/** A colleague in the phone app's contacts. */
export interface Person {
  ccode: string
  cname: string
  cmobile: string
  cemail: string
  ccorpname: string
  cdepname: string
}

/** Those whose names begin with a letter. */
export interface LetterGroup {
  letter: string
  data: { name: string; code: string }[]
}
